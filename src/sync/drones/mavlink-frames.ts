/** Finds the messages of MAVLink, the protocol of drones and their ground stations, in a stream of bytes. */

/** The messages that the app reads. `extra` goes into the checksum, so that both ends mean the same fields. */
const readMessages = {
  HEARTBEAT: { id: 0, extra: 50 },
  SYS_STATUS: { id: 1, extra: 124 },
  GPS_RAW_INT: { id: 24, extra: 24 },
  ATTITUDE: { id: 30, extra: 39 },
  GLOBAL_POSITION_INT: { id: 33, extra: 104 },
  VFR_HUD: { id: 74, extra: 20 },
  BATTERY_STATUS: { id: 147, extra: 154 },
  HOME_POSITION: { id: 242, extra: 104 },
  GIMBAL_DEVICE_ATTITUDE_STATUS: { id: 285, extra: 137 },
};
export type MavlinkMessageName = keyof typeof readMessages;

export const MavlinkMessageId = Object.fromEntries(
  Object.entries(readMessages).map(([name, { id }]) => [name, id]),
) as Record<MavlinkMessageName, number>;

const extras = new Map(Object.values(readMessages).map(({ id, extra }) => [id, extra]));

export type MavlinkFrame = { msgId: number; sysId: number; payload: Uint8Array<ArrayBuffer> };

type Version = {
  header: number;
  sysId: number;
  readMessageId(frame: Uint8Array): number;
  /** Bytes behind the checksum, which can look like the start of a frame. */
  signatureLength(frame: Uint8Array): number;
};

/** By the byte that each frame begins with. */
const versions = new Map<number, Version>([
  [0xfe, { header: 6, sysId: 3, readMessageId: (frame) => frame[5], signatureLength: () => 0 }],
  [
    0xfd,
    {
      header: 10,
      sysId: 5,
      readMessageId: (frame) => frame[7] | (frame[8] << 8) | (frame[9] << 16),
      signatureLength: (frame) => (frame[2] & 1 ? 13 : 0),
    },
  ],
]);
const checksumLength = 2;

/**
 * `rest` is what belongs in front of the next bytes. With `isChecked`, frames whose checksum is wrong are passed over, as
 * are those that the app doesn't read: a noisy radio link looks like drones otherwise.
 */
export function splitMavlinkFrames(
  bytes: Uint8Array<ArrayBuffer>,
  isChecked = false,
): { messages: MavlinkFrame[]; rest: Uint8Array<ArrayBuffer> } {
  const messages: MavlinkFrame[] = [];
  let start = 0;
  while (start < bytes.length) {
    const version = versions.get(bytes[start]);
    if (!version) {
      start++;
      continue;
    }
    const end = start + version.header + bytes[start + 1] + checksumLength;
    const next = end + version.signatureLength(bytes.subarray(start));
    if (start + version.header > bytes.length || next > bytes.length) break;
    const frame = bytes.subarray(start, end);
    const msgId = version.readMessageId(frame);
    if (isChecked && !isIntact(frame, msgId)) {
      start++; // the next frame may begin within what looked like one
      continue;
    }
    messages.push({ msgId, sysId: frame[version.sysId], payload: frame.slice(version.header, -checksumLength) });
    start = next;
  }
  return { messages, rest: bytes.slice(start) };
}

function isIntact(frame: Uint8Array, msgId: number): boolean {
  const extra = extras.get(msgId);
  if (extra === undefined) return false;
  const checksum = checksumOf([...frame.subarray(1, -checksumLength), extra]);
  return checksum === (frame[frame.length - 2] | (frame[frame.length - 1] << 8));
}

/** CRC-16/MCRF4XX */
function checksumOf(bytes: number[]): number {
  let crc = 0xffff;
  for (const byte of bytes) {
    let mixed = byte ^ (crc & 0xff);
    mixed = (mixed ^ (mixed << 4)) & 0xff;
    crc = ((crc >> 8) ^ (mixed << 8) ^ (mixed << 3) ^ (mixed >> 4)) & 0xffff;
  }
  return crc;
}
