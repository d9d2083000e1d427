/** The section of the bridge and the cable that bring the reports of detectors, with what they have told. */

import { host } from '../../../core/host';
import { translateText } from '../../../core/i18n/translation';
import { isEmergencyCall } from '../../../exchange/cot/cot-record';
import { html, icon, repeat } from '../../../ui/markup';
import { showToast } from '../../../ui/toasts';
import { bridgePorts, readLinkAddress } from '../../links/link-address';
import {
  type CableInfo,
  getAtakAddress,
  getAtakSerialInfo,
  getAtakStatus,
  isAtakToldNothing,
} from '../../links/link-hooks';
import type { LinkStatus } from '../../links/link-list';
import { lastSeenText } from '../../peer-markers/last-seen';
import { isFriendlyTrack, isOld, isPlaced, listTakContacts, type TakContact } from '../../tak/contacts';
import { discoverSyncBridge } from '../find-bridge';
import { takeFormIdentity } from '../join-form';
import {
  addressField,
  baudField,
  linkButton,
  linkSection,
  listRow,
  readBaudRate,
  requireText,
  runLinkAction,
  speedText,
  statusText,
  waitingText,
} from './link-section';

const addressId = 'syncAtakUrl';
const baudId = 'syncAtakBaud';
/**
 * Limits the rows drawn, not the contacts kept: the remainder is given as a number below the list.
 */
const longestList = 100;

export function atakSection() {
  const cable = getAtakSerialInfo();
  // A cable counts as open as soon as there is information about it; the status of the bridge is
  // asked only without one.
  const status = cable ? 'open' : getAtakStatus();
  // A lost link that is being restored still counts, so its disconnect button stays in reach and
  // the address form doesn't come back in between.
  const isConnected = status === 'open' || status === 'reconnecting';
  return linkSection({
    id: 'syncAtakSection',
    title: translateText('ATAK detections (soRD)'),
    status: waitingText('connectSyncATAKSerial') ?? statusText(status),
    content: html`
      ${isConnected ? connected(cable, status) : setUp()}
      ${contactList(isConnected)}
    `,
  });
}

const bridgeText = (): string => translateText('ATAK bridge connected — watching for detections');

const cableText = ({ baudRate }: CableInfo): string =>
  translateText('Direct ATAK/soRD serial connected{detected}', { detected: speedText(baudRate) });

/**
 * The cable goes first: with one, neither the address nor the offer to tell is shown. Without one,
 * the line names the open bridge or says that it is reconnecting.
 */
const connected = (cable: CableInfo | null, status: LinkStatus) => html`
  <p role="status">${cable ? cableText(cable) : status === 'open' ? bridgeText() : statusText(status)}</p>
  ${cable ? '' : html`<p class="sync-note">${code(getAtakAddress())}</p>`}
  ${!cable && isAtakToldNothing() ? offerToTell() : ''}
  ${linkButton({ label: translateText('Disconnect ATAK Bridge'), press: disconnectSyncATAK })}
`;

const offerToTell = () => html`
  <p class="sync-note">
    ${translateText('The app has found this bridge by itself and only listens. Connect it to send your position and chat there, too.')}
  </p>
  ${linkButton({ label: translateText('Connect ATAK Bridge'), press: () => connectBridge(getAtakAddress()), isPrimary: true })}
`;

const code = (text: string) => html`<code translate="no">${text}</code>`;

const serialSetUp = () => html`
  ${baudField(baudId, translateText('ATAK serial port and baud rate'))}
  ${linkButton({ label: translateText('Connect USB / Serial'), press: connectSyncATAKSerial, work: 'connectSyncATAKSerial' })}
`;

/**
 * Shown when there is neither a cable nor a bridge. The ids given here are the ones that
 * `connectSyncATAK` and `connectSyncATAKSerial` read from. The search is wrapped in a function
 * because the button would otherwise hand its click event over as the field id.
 */
const setUp = () => html`
  ${addressField({
    id: addressId,
    label: translateText('ATAK bridge address'),
    placeholder: `ws://192.168.1.100:${bridgePorts.atak}`,
    value: getAtakAddress(),
  })}
  ${linkButton({
    label: translateText('Find bridge on this network'),
    press: () => discoverSyncBridge(addressId, bridgePorts.atak),
  })}
  ${linkButton({ label: translateText('Connect ATAK Bridge'), press: connectSyncATAK, work: 'connectSyncATAK', isPrimary: true })}
  ${host().usbSerial ? serialSetUp() : ''}
  <p class="sync-note">
    ${translateText('Run')} ${code('npm run atak-bridge')}
    ${translateText(
      'on the device receiving soRD CoT detections (default {address}). Wired works when the cable/adapters expose a local network or serial-to-bridge connection to that device. Direct USB/serial can auto-detect supported adapters carrying CoT XML in the Android app. Red markers = high confidence ≥85%, orange = review 60–85%.',
      { address: `ws://127.0.0.1:${bridgePorts.atak}` },
    )}
  </p>
`;

/**
 * Contacts can outlast their link, so the list is drawn without a connection too. The note about
 * an empty list appears only while connected, when reports can still come.
 */
function contactList(isConnected: boolean) {
  const contacts = listTakContacts();
  if (contacts.length === 0) {
    return isConnected ? html`<p class="ui-empty">${translateText('No detections yet…')}</p>` : '';
  }
  // With 130 contacts, 100 rows are drawn and 30 are left for the note. With 40 this is -60, and
  // the note stays away.
  const left = contacts.length - longestList;
  return html`
    <ul class="sync-peers ui-group">
      ${repeat(contacts.slice(0, longestList), ({ uid }) => uid, contactRow)}
    </ul>
    ${left > 0 ? html`<p class="sync-note">${translateText('And {n} more on the map', { n: left })}</p>` : ''}
  `;
}

function contactRow(contact: TakContact) {
  const { callsign, uid, frozen, ts, score, thermal_score: thermal, rgb_score: camera, remarks } = contact;
  // An empty callsign falls back to the uid as well, so the row has a name.
  const name = callsign || uid;
  // Friendly units leave here with a dot and no scores. `frozen` decides between the time they
  // were last seen and the plain word TAK.
  if (isFriendlyTrack(contact)) {
    const dot = html`<span class="sync-color" style="background:#00e5ff"></span>`;
    return listRow(dot, name, frozen ? lastSeenText(ts) : 'TAK');
  }
  const percent = (share: number): string => `${Math.round(share * 100)}%`;
  // Compared with null, so a score of 0 still appears as "0%". A score of 0.874 with a thermal one
  // of 0.9 and no camera gives "87% T:90%".
  const scores = [
    score == null ? '' : percent(score),
    thermal == null ? '' : `T:${percent(thermal)}`,
    camera == null ? '' : `AF:${percent(camera)}`,
  ];
  // Parts that don't apply are false, empty or undefined, and the filter below drops them before
  // joining, so no separator is left over. Remarks are cut to 40 characters to keep the row short.
  const details = [
    !isPlaced(contact) && translateText('Position unknown'),
    isOld(contact) && lastSeenText(ts),
    scores.filter(Boolean).join(' '),
    remarks?.slice(0, 40),
  ];
  const mark = html`<span style="color:${detectionColor(contact)}">${icon('warning')}</span>`;
  return listRow(mark, name, details.filter(Boolean).join(' · '));
}

/**
 * Green is for a known type that is neither hostile ("a-h…") nor an emergency call. A contact
 * without a type goes on to the score, where 0.85 is already red and 0.84 orange. A missing score
 * counts as 1 and so gives red.
 */
function detectionColor({ cot_type: type, score }: TakContact): string {
  if (type && !type.startsWith('a-h') && !isEmergencyCall({ cot_type: type })) return '#22c55e';
  return (score ?? 1) >= 0.85 ? '#ef4444' : '#f59e0b';
}

export async function connectSyncATAK(): Promise<void> {
  const typed = requireText(addressId, translateText('Enter the ATAK bridge URL'));
  // Null means that the user has been told what is missing and the field has the focus.
  if (typed) await connectBridge(typed);
}

async function connectBridge(address: string): Promise<void> {
  // The form and the offer to tell share this name, so a press on one while the other is still
  // connecting does nothing.
  await runLinkAction('connectSyncATAK', {
    waiting: translateText('Connecting to ATAK bridge…'),
    async run() {
      // Read inside `run`, so an address that is refused with an error ends in the same failure
      // message as a failed connection.
      const url = readLinkAddress(address, 'atak');
      // Before the link opens, so the shared identity is up to date by then.
      takeFormIdentity();
      // Loaded on the first use, so the panel can be drawn without the code of the link.
      const { connectAtakBridge } = await import('../../tak/bridge-link');
      await connectAtakBridge(url);
      showToast(bridgeText());
    },
    cancel: disconnectSyncATAK,
    failure: (error) => translateText('ATAK connect failed: {error}', { error }),
  });
}

export async function connectSyncATAKSerial(): Promise<void> {
  // Taken before the work starts, since the waiting text already depends on it: a search for
  // "auto", a choice of adapter for a number.
  const baudRate = readBaudRate(baudId);
  await runLinkAction('connectSyncATAKSerial', {
    waiting:
      baudRate === 'auto'
        ? translateText('Auto-detecting ATAK/soRD USB serial…')
        : translateText('Pick the ATAK/soRD USB serial adapter…'),
    async run() {
      const { connectAtakSerial } = await import('../../tak/serial-link');
      // The message names the speed that the link reports, which a search learns only at the end,
      // for example " at 115200 baud".
      showToast(cableText(await connectAtakSerial(baudRate)));
    },
    cancel: disconnectSyncATAK,
    failure: (msg) => translateText('ATAK/soRD serial unavailable: {msg}', { msg }),
  });
}

/**
 * Serves the disconnect button and also cancels both ways to connect, the bridge and the cable.
 */
export async function disconnectSyncATAK(): Promise<void> {
  const { disconnectAtakBridge } = await import('../../tak/serial-link');
  disconnectAtakBridge();
}
