/** TAK devices and detectors on a cable, which send CoT as text. In the Android app alone. */
import { host } from '../../core/host';
import { markForTranslation, translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { createUsbSerialPort } from '../../core/ports/serial-ports';
import { createCotStream, parseSerialCotEvent, splitCotXmlStream } from '../../exchange/cot/stream';
import { showToast } from '../../ui/toasts';
import { CableLink } from '../links/cable-link';
import { type CableInfo, getAtakSerialInfo } from '../links/link-hooks';
import { registerTeamLink } from '../links/link-list';
import { teamEvents } from '../links/team-events';
import { closeAtakBridge } from './bridge-link';
import { forgetUnheardContacts } from './contacts';
import { notifyCotTaps } from './frame-taps';
import { ingestCot } from './ingest';

const state = moduleState(() => ({
  link: new CableLink({ name: 'atak usb serial', listen, onChange }),
}));

function onChange(error?: unknown): void {
  if (error) {
    const text = translateText('The ATAK/soRD cable link was lost. Its detections and positions may be old.');
    showToast(text, { type: 'warn', duration: 9000 });
  }
  teamEvents.status.tell();
}

getAtakSerialInfo.connect(() => state.link.info);

function listen(hear: () => void): (bytes: Uint8Array<ArrayBuffer>) => void {
  const stream = createCotStream();
  return (bytes) => {
    for (const event of splitCotXmlStream(stream, bytes)) {
      notifyCotTaps(event, 'radio');
      const read = parseSerialCotEvent(event);
      if (!read) continue;
      ingestCot('chat' in read ? read.chat : read.detection);
      hear();
    }
  };
}

export async function connectAtakSerial(baudRate: number | 'auto' = 115_200): Promise<CableInfo> {
  const { usbSerial: plugin } = host();
  if (!plugin) {
    throw new Error(
      baudRate === 'auto'
        ? markForTranslation('ATAK/soRD USB auto-detect is available in the Android app only.')
        : markForTranslation('Direct ATAK/soRD USB serial is available in the Android app only.'),
    );
  }
  closeAtakBridge();
  if (baudRate !== 'auto') return state.link.open(createUsbSerialPort({ plugin, baudRate }));
  return state.link.search(plugin, (adapters, reason) =>
    translatePlural(
      'No ATAK/soRD CoT XML detected on {n} USB serial adapter{detail}',
      'No ATAK/soRD CoT XML detected on {n} USB serial adapters{detail}',
      adapters,
      reason,
    ),
  );
}

/** Ends the bridge and the cable: the user sees both as one. */
export function disconnectAtakBridge(): void {
  closeAtakBridge();
  state.link.close();
  forgetUnheardContacts();
}

registerTeamLink({ status: () => (state.link.info ? 'open' : 'closed'), hearsCot: true, maySend: () => false });
