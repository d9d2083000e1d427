/**
 * The links to drones: a bridge that has a WebSocket, or a cable to the drone's radio. One is open at a time. A bridge
 * takes the place of the team's session; a cable stands beside it.
 */
import { errorText } from '../../core/error-text';
import { host } from '../../core/host';
import { markForTranslation, translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { createUsbSerialPort, createWebSerialPort } from '../../core/ports/serial-ports';
import { appTopicBus } from '../../map/drawing/topic-bus';
import { showToast } from '../../ui/toasts';
import { CableLink } from '../links/cable-link';
import { type CableInfo, getDroneSerialInfo, getDrones } from '../links/link-hooks';
import { OvertakenError } from '../links/link-list';
import { teamEvents } from '../links/team-events';
import { beginDroneSession, endDroneSession } from '../session/team-session';
import { createMavlinkReader, droneEvents, ingestMavlinkJson, listDrones, removeDrones } from './drone-table';
import { startUasTool } from './uas-map-tool';

const openingTime = 10_000; // ms
const bufferSize = 4096;

const state = moduleState(() => ({
  /** Ends the WebSocket that is open or opening. */
  closeSocket: null as (() => void) | null,
  cable: new CableLink({ name: 'mavlink usb serial', listen, onChange: followCable }),
}));

function listen(hear: () => void): (bytes: Uint8Array<ArrayBuffer>) => void {
  const read = createMavlinkReader(true);
  return (bytes) => {
    if (read(bytes) > 0) hear();
  };
}

function followCable(error?: unknown): void {
  if (!state.cable.info) removeDrones();
  if (error) tellLoss();
  teamEvents.status.tell();
}

/** Drones vanish from the map with their link: nobody may take that for a landing. */
function tellLoss(): void {
  const text = translateText('The link to the drone was lost. It is no longer on the map.');
  showToast(text, { type: 'warn', duration: 9000 });
}

/** Resolves when the bridge has answered; only then does it end a session that runs. */
export async function connectDroneWebSocket(url: string): Promise<void> {
  disconnectDroneLinks();
  startUasTool();
  let socket: WebSocket;
  try {
    socket = new WebSocket(url);
  } catch (error) {
    throw new Error(`Bad URL: ${errorText(error)}`);
  }
  socket.binaryType = 'arraybuffer';
  const close = (): void => {
    if (state.closeSocket !== close) return;
    state.closeSocket = null;
    socket.close();
    removeDrones();
    endDroneSession(close);
  };
  state.closeSocket = close;
  try {
    await whenOpen(socket, () => state.closeSocket === close);
  } catch (error) {
    close();
    throw error;
  }
  const read = createMavlinkReader(false);
  socket.onmessage = ({ data }) => {
    if (state.closeSocket !== close) return;
    if (data instanceof ArrayBuffer) read(new Uint8Array(data));
    else ingestMavlinkJson(String(data));
  };
  socket.onclose = () => {
    if (state.closeSocket !== close) return;
    close();
    tellLoss();
  };
  await beginDroneSession(close);
}

function whenOpen(socket: WebSocket, isWanted: () => boolean): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = (message: string): void => reject(isWanted() ? new Error(message) : new OvertakenError());
    const timer = setTimeout(() => fail(markForTranslation('Drone connection timed out')), openingTime);
    socket.onopen = () => {
      clearTimeout(timer);
      if (isWanted()) resolve();
      else reject(new OvertakenError());
    };
    socket.onerror = socket.onclose = () => {
      clearTimeout(timer);
      fail(markForTranslation('Drone WebSocket error'));
    };
  });
}

/** In browsers the user picks the port. Only the Android app can find port and speed by itself. */
export async function connectDroneSerial(baudRate: number | 'auto' = 57_600): Promise<CableInfo> {
  const { usbSerial: plugin } = host();
  if (baudRate !== 'auto') {
    const port = plugin
      ? createUsbSerialPort({ plugin, baudRate })
      : createWebSerialPort({ port: await pickPort(), baudRate, bufferSize });
    disconnectDroneLinks();
    startUasTool();
    return state.cable.open(port);
  }
  if (!plugin) {
    throw new Error(
      markForTranslation(
        'MAVLink USB auto-detect is available in the Android app only. Desktop browsers require choosing a Web Serial port.',
      ),
    );
  }
  disconnectDroneLinks();
  startUasTool();
  return state.cable.search(plugin, (adapters, reason) =>
    translatePlural(
      'No MAVLink telemetry detected on {n} USB serial adapter{detail}',
      'No MAVLink telemetry detected on {n} USB serial adapters{detail}',
      adapters,
      reason,
    ),
  );
}

function pickPort(): Promise<SerialPort> {
  if (!navigator.serial) {
    throw new Error(markForTranslation('Direct USB serial is not available on this browser/device.'));
  }
  return navigator.serial.requestPort();
}

/** Also ends what is still connecting, and a search. */
export function disconnectDroneLinks(): void {
  state.closeSocket?.();
  state.cable.close();
}

getDroneSerialInfo.connect(() => state.cable.info);
getDrones.connect(listDrones);

droneEvents.joined.add((id) => showToast(translateText('Drone connected: {id}', { id })));
droneEvents.geometry.add((items) => appTopicBus.publish('uas.geometry', items));
droneEvents.listed.add(teamEvents.peers.tell);
