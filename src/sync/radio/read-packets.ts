/** What a mesh radio tells the app: about itself, the other radios, and what it has heard from them. */
import { decompressSync, inflateSync } from 'fflate';
import { type MeshMessage, openMeshMessage } from './mesh-protobuf';
import {
  broadcastNode,
  type MeshPosition,
  type MeshUser,
  type PacketMeta,
  ports,
  type RadioEvent,
  type RadioNews,
} from './radio-event';

/**
 * Eight hex digits, unsigned: 4660 gives "!00001234", and -1 gives "!ffffffff" instead of a minus
 * sign.
 */
export const meshNodeId = (node: number): string => `!${(node >>> 0).toString(16).padStart(8, '0')}`;

export function decodeMeshUser(bytes: Uint8Array): MeshUser | null {
  const user = openMeshMessage(bytes);
  return user && { id: user.text(1), longName: user.text(2), shortName: user.text(3) };
}

/** Null also without a place: radios that have no fix send zeros. */
export function decodeMeshPosition(bytes: Uint8Array): MeshPosition | null {
  const position = openMeshMessage(bytes);
  // Both fields must be there, and not both 0. Latitude 0 with longitude 100000000, which is 10
  // degrees east on the equator, is kept.
  if (!position?.has(1) || !position.has(2) || !(position.int32(1) || position.int32(2))) return null;
  // Goes by whether the field was sent: an altitude of 0 that was sent stays 0, and one that
  // wasn't is null.
  const known = (number: number, value: number): number | null => (position.has(number) ? value : null);
  return {
    latitudeI: position.int32(1),
    longitudeI: position.int32(2),
    altitude: known(3, position.int32(3)),
    groundSpeed: known(15, position.uint32(15)),
    groundTrack: known(16, position.uint32(16)),
    time: known(4, position.uint32(4)),
  };
}

/** Null for what isn't CoT. A packet is short, and so is what can be packed into it. */
export function decodeForwarderCot(payload: Uint8Array): string | null {
  // The first recognises gzip and zlib by their headers, the second takes bare deflate data.
  // Output without an event counts as a failure, and the next way is tried.
  for (const unpack of [decompressSync, inflateSync]) {
    try {
      const text = new TextDecoder().decode(unpack(payload));
      if (text.includes('<event')) return text;
    } catch {
      // It's packed in another way, or not at all.
    }
  }
  // Not packed, then. Here the text must also begin with "<", so a sentence that merely mentions
  // an event isn't taken for one.
  const text = new TextDecoder().decode(payload);
  return text.startsWith('<') && text.includes('<event') ? text : null;
}

/** A TAK device has one text for its uid and the id of a message. */
export function splitDeviceCallsign(text: string): [uid: string, messageId: string] {
  // "A-1|42|7" gives the uid "A-1" and the id "42|7". Without a bar the id is empty, and the
  // bridge makes one from the packet.
  const [uid, ...rest] = text.split('|');
  return [uid, rest.join('|')];
}

/**
 * Keeps the reason and the port for whoever listens, where null would tell nothing. The bridge
 * makes no CoT of it.
 */
const ignored = (port: number, reason: string): RadioNews => ({ kind: 'ignored', port, reason });

function readTakPacket(payload: Uint8Array, from: number): RadioNews {
  const packet = openMeshMessage(payload);
  if (!packet) return ignored(ports.atak, 'undecodable TAKPacket');
  // Refused before the fields below are read, as they are taken as plain text.
  if (packet.uint32(1)) return ignored(ports.atak, 'compressed TAKPacket');
  const [contact, group, status, position, chat] = [2, 3, 4, 5, 6].map((number) => packet.message(number));
  const [deviceUid, messageId] = splitDeviceCallsign(contact?.text(2) ?? '');
  // An empty uid is replaced by the sending node's id, so a sender can still be told apart. An
  // empty callsign stays, and the bridge puts the node's name there.
  const sender = { callsign: contact?.text(1) ?? '', uid: deviceUid || meshNodeId(from) };
  // Comes before the chat: a packet with both counts as a position.
  if (position) {
    return {
      kind: 'takPli',
      pli: {
        ...sender,
        latitudeI: position.int32(1),
        longitudeI: position.int32(2),
        altitude: position.int32(3),
        speed: position.uint32(4),
        course: position.uint32(5),
        role: group?.uint32(1) ?? 0,
        team: group?.uint32(2) ?? 0,
        battery: status?.uint32(1) ?? null,
      },
    };
  }
  // The message's id comes from the contact's device text, not from the chat itself.
  if (chat) return { kind: 'takChat', chat: { ...sender, message: chat.text(1), to: chat.text(2), messageId } };
  return ignored(ports.atak, 'TAKPacket without PLI or chat');
}

function readPayload(port: number, payload: Uint8Array, from: number): RadioNews {
  if (port === ports.atak) return readTakPacket(payload, from);
  if (port === ports.position) {
    const position = decodeMeshPosition(payload);
    return position ? { kind: 'position', position } : ignored(port, 'position without a fix');
  }
  if (port === ports.nodeInfo) {
    const user = decodeMeshUser(payload);
    return user ? { kind: 'user', user } : ignored(port, 'undecodable user');
  }
  if (port === ports.text) return { kind: 'text', text: new TextDecoder().decode(payload) };
  if (port === ports.forwarder) {
    const xml = decodeForwarderCot(payload);
    return xml ? { kind: 'cotXml', xml } : ignored(port, 'ATAK forwarder payload that is not CoT');
  }
  return ignored(port, port === ports.atakV2 ? 'TAKPacketV2 is not decoded yet' : 'unhandled port');
}

export const decodeMeshPortPayload = (meta: PacketMeta, port: number, payload: Uint8Array): RadioEvent => ({
  ...readPayload(port, payload, meta.from),
  meta,
});

function readPacket(packet: MeshMessage): RadioEvent {
  // Without a receiver the packet counts as meant for everybody. The time is left out when it
  // wasn't sent, so that it isn't read as 0.
  const meta: PacketMeta = {
    from: packet.uint32(1),
    to: packet.has(2) ? packet.uint32(2) : broadcastNode,
    channel: packet.uint32(3),
    id: packet.uint32(6),
    ...(packet.has(7) && { time: packet.uint32(7) }),
  };
  const data = packet.message(4);
  // Without readable data the real port is unknown, so 0 stands in its place. The sender is still
  // told.
  if (!data || packet.has(5)) return { ...ignored(0, 'encrypted for another channel'), meta };
  // A missing payload becomes an empty one. As a text message that gives "", which the bridge
  // drops.
  return decodeMeshPortPayload(meta, data.uint32(1), data.bytes(2) ?? new Uint8Array());
}

const readNodeInfo = (info: MeshMessage): RadioEvent => {
  // Read as bytes, so that a part that is absent or can't be decoded becomes null while the node's
  // number is still told.
  const [user, position] = [info.bytes(2), info.bytes(3)];
  return {
    kind: 'nodeInfo',
    nodeNum: info.uint32(1),
    user: user && decodeMeshUser(user),
    position: position && decodeMeshPosition(position),
  };
};

/** Null for what is damaged, or of no interest. */
export function decodeFromRadio(bytes: Uint8Array): RadioEvent | null {
  try {
    return readFromRadio(bytes);
  } catch {
    return null; // bytes in place of a number
  }
}

function readFromRadio(bytes: Uint8Array): RadioEvent | null {
  const message = openMeshMessage(bytes);
  // Its presence is enough here, whatever the number. The session compares the id with the one it
  // asked for.
  if (message?.has(7)) return { kind: 'configComplete', id: message.uint32(7) };
  // Here the value counts: a flag that was sent as 0 is no restart.
  if (message?.uint32(8)) return { kind: 'rebooted' };
  const packet = message?.bytes(2);
  if (packet) {
    const opened = openMeshMessage(packet);
    // A packet that can't be opened gives null, and the session then passes nothing on.
    return opened && readPacket(opened);
  }
  const [own, node] = [message?.message(3), message?.message(4)];
  if (own) return { kind: 'myInfo', nodeNum: own.uint32(1) };
  // Other kinds of message end here as null.
  return node ? readNodeInfo(node) : null;
}
