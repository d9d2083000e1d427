/** The link to a bridge on the local network, which passes on what TAK devices and detectors send there. */
import { markForTranslation } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { droneEvents } from '../drones/drone-table';
import { getAtakAddress, getAtakStatus, isAtakToldNothing } from '../links/link-hooks';
import { registerTeamLink } from '../links/link-list';
import { forgetPlace } from '../links/outbox';
import { getOwnPeerId } from '../links/peer-id';
import { ownMember } from '../session/identity';
import { isTeamSyncConnected } from '../session/team-session';
import { isRecentPosition } from './own-tak';
import { receiveCot } from './receive';
import { TakSocket } from './tak-socket';

const state = moduleState(() => ({
  /** Anyone can answer on a foreign network: a bridge that the app has found by itself hears nothing of the user. */
  isTrusted: false,
  address: '',
  socket: new TakSocket({
    failure: markForTranslation('ATAK bridge connection failed'),
    loss: markForTranslation(
      'The ATAK bridge is out of reach. Its detections and positions may be old until it is back.',
    ),
    onOpen() {},
    onFrame: (frame) => receiveCot(frame, 'atak', 'bridge'),
  }),
}));

getAtakStatus.connect(() => state.socket.status);
getAtakAddress.connect(() => state.address);

/** Resolves when it's open, and fails when the first attempt does. */
export function connectAtakBridge(url: string, { isTrusted = true } = {}): Promise<void> {
  Object.assign(state, { isTrusted, address: url });
  return state.socket.connect(url);
}

const place = (): string => `bridge ${state.address}`;

export function closeAtakBridge(): void {
  state.socket.close();
  forgetPlace(place());
}

type BridgeMessage = { t: 'pos' | 'chat' | 'cot_marker'; d: unknown };

const maySend = (): boolean => state.isTrusted || isTeamSyncConnected();
isAtakToldNothing.connect(() => !maySend());

export function sendToAtakBridge(message: BridgeMessage, onHeard?: () => void): boolean {
  if (!maySend()) return false;
  const text = JSON.stringify({ ...message, f: getOwnPeerId() });
  return onHeard ? state.socket.sendSurely(text, onHeard) : state.socket.send(text);
}

registerTeamLink({
  // One that nobody has chosen is wanted only while it's there.
  status: () => (state.isTrusted || state.socket.isOpen ? state.socket.status : 'closed'),
  place,
  hearsCot: true,
  maySend,
  sendPosition(position) {
    if (isRecentPosition(position)) sendToAtakBridge({ t: 'pos', d: { ...ownMember(), ...position } });
  },
  sendChat: (message, onHeard) => sendToAtakBridge({ t: 'chat', d: message }, onHeard),
});

droneEvents.cotMarker.add((marker) => sendToAtakBridge({ t: 'cot_marker', d: marker }));
