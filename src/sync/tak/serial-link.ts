/** TAK devices and detectors on a cable, which send CoT as text. In the Android app alone. */
import { errorText } from '../../core/error-text';
import { host } from '../../core/host';
import type { UsbSerialDevice, UsbSerialPlugin } from '../../core/host-plugins';
import { markForTranslation, translatePlural } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { type BytePort, freePort, isTakenPort, type PortInfo } from '../../core/ports/byte-port';
import { createUsbSerialPort } from '../../core/ports/serial-ports';
import { createCotStream, parseSerialCotEvent, splitCotXmlStream } from '../../exchange/cot/stream';
import { type AtakSerialInfo, getAtakSerialInfo } from '../link-hooks';
import { OvertakenError } from '../session/team-session';
import { teamEvents } from '../team-events';
import { closeAtakBridge } from './bridge-link';
import { forgetUnheardContacts, registerCotLink } from './cot-links';
import { notifyCotTaps } from './frame-taps';
import { ingestCot } from './ingest';

const likelyRates = [57_600, 115_200, 230_400, 460_800, 921_600];
const listeningTime = 2500; // ms

const state = moduleState(() => ({
  /** What is open, or being tried. */
  port: null as BytePort | null,
  info: null as AtakSerialInfo | null,
  /** The search that runs, if any. */
  search: null as object | null,
}));

getAtakSerialInfo.connect(() => state.info);

type PortChoice = { baudRate: number; deviceId?: number; portIndex?: number };

/** `onRecord` hears of each event that could be read. */
async function openPort(plugin: UsbSerialPlugin, choice: PortChoice, onRecord = () => {}): Promise<PortInfo> {
  const port = createUsbSerialPort({ plugin, ...choice });
  const stream = createCotStream();
  port.onData((bytes) => {
    for (const event of splitCotXmlStream(stream, bytes)) {
      notifyCotTaps(event, 'radio');
      const read = parseSerialCotEvent(event);
      if (!read) continue;
      ingestCot('chat' in read ? read.chat : read.detection);
      onRecord();
    }
  });
  port.onError((error) => {
    console.warn('[atak usb serial] native error', errorText(error));
    // A search goes on with the next port, unless somebody else wants this one.
    if (state.port === port && (!state.search || isTakenPort(error))) closeAtakSerial();
  });
  state.port = port;
  return port.open();
}

function noteOpen(info: AtakSerialInfo): AtakSerialInfo {
  Object.assign(state, { info, search: null });
  teamEvents.status.tell();
  return info;
}

export async function connectAtakSerial(baudRate: number | 'auto' = 115_200): Promise<AtakSerialInfo> {
  if (baudRate === 'auto') return autoDetectAtakSerial();
  const { usbSerial } = host();
  if (!usbSerial) {
    throw new Error(markForTranslation('Direct ATAK/soRD USB serial is available in the Android app only.'));
  }
  closeAtakBridge();
  closeAtakSerial();
  return noteOpen({ ...(await openPort(usbSerial, { baudRate })), mode: 'manual' });
}

/** Fails unless an event arrives in time. */
async function probe(plugin: UsbSerialPlugin, choice: PortChoice): Promise<PortInfo> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hear = (): void => {};
  const heard = new Promise<void>((resolve, reject) => {
    hear = resolve;
    timer = setTimeout(() => reject(new Error(`timeout at ${choice.baudRate} baud`)), listeningTime);
  });
  try {
    const [info] = await Promise.all([openPort(plugin, choice, hear), heard]);
    return info;
  } finally {
    clearTimeout(timer);
  }
}

const portsOf = ({ deviceId, portCount = 1 }: UsbSerialDevice): PortChoice[] =>
  Array.from({ length: Math.max(1, portCount) }).flatMap((_, portIndex) =>
    likelyRates.map((baudRate) => ({ deviceId, portIndex, baudRate })),
  );

async function autoDetectAtakSerial(): Promise<AtakSerialInfo> {
  const { usbSerial } = host();
  if (!usbSerial) {
    throw new Error(markForTranslation('ATAK/soRD USB auto-detect is available in the Android app only.'));
  }
  const { devices = [] } = await usbSerial.listDevices().catch(() => ({ devices: [] }));
  if (devices.length === 0) throw new Error(markForTranslation('No supported USB serial adapters found'));
  closeAtakBridge();
  closeAtakSerial();
  await freePort(usbSerial);
  const search = {};
  state.search = search;
  let failure = '';
  for (const choice of devices.flatMap(portsOf)) {
    try {
      const info = await probe(usbSerial, choice);
      if (state.search !== search) throw new OvertakenError();
      return noteOpen({ ...info, mode: 'auto' });
    } catch (error) {
      failure = errorText(error);
      if (state.search !== search) throw new OvertakenError();
      await state.port?.close();
    }
  }
  closeAtakSerial();
  throw new Error(
    translatePlural(
      'No ATAK/soRD CoT XML detected on {n} USB serial adapter{detail}',
      'No ATAK/soRD CoT XML detected on {n} USB serial adapters{detail}',
      devices.length,
      { detail: failure && ` (${failure})` },
    ),
  );
}

/** Also ends a search. Who was heard stays on the map, as somebody who is heard no more. */
function closeAtakSerial(): void {
  const { port } = state;
  Object.assign(state, { port: null, info: null, search: null });
  void port?.close();
  if (port) teamEvents.status.tell();
}

/** Ends the bridge and the cable: the user sees both as one. */
export function disconnectAtakBridge(): void {
  closeAtakBridge();
  closeAtakSerial();
  forgetUnheardContacts();
}

registerCotLink({ isOpen: () => state.info !== null });
