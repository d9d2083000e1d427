/** The library that joins browsers over the internet, as the session needs it. It loads when a room opens. */
import { getRelaySockets, joinRoom } from 'trystero';
import { services } from '../../core/services';
import type { SyncMessageType } from './session-channel';

export type Room = {
  /** Resolves when the connection has taken it. Without `to` it goes to everybody. */
  send(type: SyncMessageType, payload: object, to?: string): Promise<void>;
  peers(): string[];
  /** Fails when the peer is gone. */
  ping(peer: string): Promise<unknown>;
  leave(): Promise<void>;
};

export type RoomEvents = {
  onJoin(peer: string): void;
  onLeave(peer: string): void;
  onMessage(type: SyncMessageType, payload: unknown, from: string): void;
};

const messageTypes = ['hi', 'pos', 'obj', 'del', 'chat'] as const satisfies SyncMessageType[];

/** Who has the code is in: it names the room and encrypts what is said to find it. */
export function enterRoom(code: string, events: RoomEvents): Room {
  const room = joinRoom(
    {
      appId: 'quarlith-team-sync-v1',
      password: code,
      relayConfig: { urls: services.signalling, warnOnRelayFailure: false },
      rtcConfig: { iceServers: [...services.stun.map((urls) => ({ urls })), ...services.turn] },
    },
    code,
  );
  const actions = messageTypes.map((type) => {
    const onMessage = (payload: unknown, { peerId }: { peerId: string }) => events.onMessage(type, payload, peerId);
    return [type, room.makeAction(type, { onMessage })] as const;
  });
  const senders = new Map(actions);
  room.onPeerJoin = events.onJoin;
  room.onPeerLeave = events.onLeave;
  return {
    async send(type, payload, to) {
      await senders.get(type)?.send(payload as Record<string, never>, to ? { target: to } : {});
    },
    peers: () => Object.keys(room.getPeers()),
    ping: room.ping,
    leave: room.leave,
  };
}

const openSockets = (): [address: string, socket: WebSocket][] =>
  Object.entries<WebSocket>(getRelaySockets()).filter(([, socket]) => socket.readyState === WebSocket.OPEN);

/** The addresses of the servers through which members find each other, as far as they seem to answer now. */
export const openSignalling = (): string[] => openSockets().map(([address]) => address);

/** They don't answer after all. The library opens a new socket when one has closed, for which browsers can take minutes. */
export function renewSignalling(): void {
  for (const [, socket] of openSockets()) {
    const { onclose } = socket;
    socket.onclose = null;
    socket.close();
    onclose?.call(socket, new CloseEvent('close'));
  }
}
