/** The section of drones: their bridges and cables, and what they tell. */
import { host } from '../../../core/host';
import { currentLocale, translatePlural, translateText } from '../../../core/i18n/translation';
import { qConfirm } from '../../../ui/dialogs';
import { html, icon, nothing, repeat } from '../../../ui/markup';
import { showToast } from '../../../ui/toasts';
import { readLinkAddress } from '../../links/link-address';
import { type CableInfo, type DroneState, getDroneSerialInfo, getDrones } from '../../links/link-hooks';
import { loadSavedSession } from '../../session/saved-session';
import { getSyncTransport, isTeamSyncConnected } from '../../session/team-session';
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
  waitingText,
} from './link-section';

const addressId = 'syncDroneUrl';
const baudId = 'syncDroneBaud';

/**
 * The closed section tells the number of drones once one has reported, and before that just that
 * it is connected. Without a link it shows the text of a running cable search, if there is one.
 */
export function droneSection() {
  const drones = getDrones();
  const cable = getDroneSerialInfo();
  // A drone bridge takes the transport of the team session, while a cable is known by its own
  // information. Either one swaps the form for the list.
  const isConnected = getSyncTransport() === 'mavlink' || cable !== null;
  return linkSection({
    id: 'syncDroneSection',
    title: translateText('Drone tracking (MAVLink)'),
    status: !isConnected
      ? (waitingText('connectSyncDroneSerial') ?? translateText('Not connected'))
      : drones.length > 0
        ? translatePlural('{n} drone', '{n} drones', drones.length)
        : translateText('Connected'),
    content: isConnected ? connected(drones, cable) : setUp(),
  });
}

/**
 * Needs `baudId` to match the field that `connectSyncDroneSerial` reads.
 */
const serialSetUp = () => html`
  ${baudField(baudId, translateText('Drone serial port and baud rate'))}
  ${linkButton({
    label: translateText('Connect USB / Serial'),
    press: connectSyncDroneSerial,
    work: 'connectSyncDroneSerial',
  })}
`;

/** Elsewhere the button's word, the only one there is, doesn't begin a sentence; the list says as much without it. */
const opening = () => (currentLocale().startsWith('en') ? 'Use' : nothing);

const name = (text: string) => html`<b translate="no">${text}</b>`;

/**
 * The cable is offered with the USB plugin of the host or with the serial ports of the browser. In
 * a browser `baudField` leaves out the automatic choice, so the user picks the speed there.
 */
const setUp = () => html`
  ${addressField({
    id: addressId,
    label: translateText('Drone bridge address'),
    placeholder: 'ws://192.168.4.1:5760',
  })}
  ${linkButton({
    label: translateText('Connect WebSocket Drone'),
    press: connectSyncDrone,
    work: 'connectSyncDrone',
    isPrimary: true,
  })}
  ${host().usbSerial || navigator.serial ? serialSetUp() : nothing}
  <p class="sync-note">
    ${opening()} ${name('DroneBridge ESP32')} ${translateText('(ws://192.168.4.1:5760),')} ${name('mavproxy')}
    <code translate="no">--out=wsserver:0.0.0.0:5760</code>${translateText(
      ', any MAVLink WebSocket bridge, or direct USB/telemetry-radio serial. Auto-detect scans supported USB adapters and common baud rates; manual baud selection remains available.',
    )}
  </p>
`;

const cableText = ({ baudRate }: CableInfo): string =>
  translateText('Direct MAVLink serial connected{detected}', { detected: speedText(baudRate) });

/**
 * An open link without drones isn't an error: the note says that data is awaited until the first
 * one reports. Rows are keyed by drone id, so a row stays with its drone when the list changes.
 */
const connected = (drones: DroneState[], cable: CableInfo | null) => html`
  ${cable ? html`<p role="status">${cableText(cable)}</p>` : nothing}
  ${
    drones.length > 0
      ? html`<ul class="sync-peers ui-group">${repeat(drones, ({ id }) => id, droneRow)}</ul>`
      : html`<p class="ui-empty">${translateText('Connected · waiting for data')}</p>`
  }
  ${linkButton({ label: translateText('Disconnect Drone'), press: disconnectSyncDrone })}
`;

/**
 * The altitude has to be a number, as it is formatted without a check. The other values may be
 * missing and are then left out, while a battery at 0 still shows as "0%". With an altitude of
 * 42.26, a heading of 89.6 and nothing else, the row reads "Alt 42.3 m · 90°".
 */
function droneRow({ id, alt, headingDeg, battery, satellites, groundspeed, armed }: DroneState) {
  const details = [
    `Alt ${alt.toFixed(1)} m`,
    headingDeg == null ? '' : `${Math.round(headingDeg)}°`,
    battery == null ? '' : `${battery}%`,
    satellites == null ? '' : `${satellites} sats`,
    groundspeed == null ? '' : `${groundspeed.toFixed(1)} m/s`,
    armed ? 'ARMED' : '',
  ];
  return listRow(icon('drone'), translateText('Drone {id}', { id }), details.filter(Boolean).join(' · '));
}

export async function connectSyncDrone(): Promise<void> {
  // Read before the question, so the address that was typed at the press is the one used, however
  // long the dialog stays open.
  const typed = requireText(addressId, translateText('Enter the MAVLink bridge URL'));
  if (!typed) return;
  const question = translateText('A drone bridge takes the place of your team session. Leave the session and connect?');
  // A saved session counts even when it isn't connected, because the app could come back to it
  // later.
  const hasSession = isTeamSyncConnected() || loadSavedSession() !== null; // whose relay can be away
  // Asked only if there is a session to lose. A refusal returns before anything has been changed,
  // so the saved session is kept.
  if (hasSession && !(await qConfirm(question, { okLabel: translateText('Leave Session') }))) return;
  await runLinkAction('connectSyncDrone', {
    waiting: translateText('Connecting to drone…'),
    async run() {
      // An error from reading the address is reported by `runLinkAction` like a failed connection.
      const url = readLinkAddress(typed, 'drone');
      const { connectDroneWebSocket } = await import('../../drones/drone-links');
      await connectDroneWebSocket(url);
      showToast(translateText('Drone connected'));
    },
    cancel: disconnectSyncDrone,
    failure: (error) => translateText('Drone connect failed: {error}', { error }),
  });
}

/**
 * Doesn't ask about the session, unlike the WebSocket way above.
 */
export async function connectSyncDroneSerial(): Promise<void> {
  const baudRate = readBaudRate(baudId);
  await runLinkAction('connectSyncDroneSerial', {
    waiting:
      baudRate === 'auto'
        ? translateText('Auto-detecting MAVLink USB serial…')
        : translateText('Pick the MAVLink USB/serial adapter…'),
    async run() {
      const { connectDroneSerial } = await import('../../drones/drone-links');
      // Resolves with the information about the cable, so the toast and the line in the section
      // have the same wording.
      showToast(cableText(await connectDroneSerial(baudRate)));
    },
    cancel: disconnectSyncDrone,
    failure: (msg) => translateText('Serial MAVLink unavailable: {msg}', { msg }),
  });
}

/**
 * Is both the disconnect button and the cancel of the two connects, so a cancelled attempt also
 * ends with this toast.
 */
export async function disconnectSyncDrone(): Promise<void> {
  const { disconnectDroneLinks } = await import('../../drones/drone-links');
  disconnectDroneLinks();
  showToast(translateText('Drone disconnected'));
}
