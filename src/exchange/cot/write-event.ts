/** Writes CoT events: the frame of all, and those that the app sends of the user: positions, plain markers and chat. */
import { escapeXml } from '../formats/xml';
import { geoChatUid } from './chat-id';
import { allChatRooms } from './cot-record';
import { writeElement, writeText } from './xml-tree';

export const escapeCotXml = escapeXml;

export const isoSeconds = (time: number): string => `${new Date(time).toISOString().slice(0, -5)}Z`;

export type OutgoingEvent = {
  uid: string;
  type: string;
  how: string;
  /** Without a position 0, 0. */
  point?: { lat: number; lon: number; hae?: number };
  staleSeconds: number;
  /** XML. */
  detail: string[];
};

const decimals = (value: number, count: number): string => value.toFixed(count);
/** A position, with about a centimetre. */
export const writeDegrees = (degrees: number): string => decimals(degrees, 7);

const unknownError = '9999999.0';

export function writeEvent({ uid, type, how, point, staleSeconds, detail }: OutgoingEvent, now: number): string {
  const time = isoSeconds(now);
  const stale = isoSeconds(now + staleSeconds * 1000);
  const [lat, lon] = point ? [point.lat, point.lon].map(writeDegrees) : ['0.0', '0.0'];
  const hae = decimals(point?.hae ?? 0, 1);
  return writeElement(
    'event',
    { version: '2.0', uid, type, how, time, start: time, stale },
    writeElement('point', { lat, lon, hae, ce: unknownError, le: unknownError }) +
      writeElement('detail', {}, detail.join('')),
  );
}

/** How devices of this app and ATAK users are marked. */
export const personType = 'a-f-G-U-C-I';

export type OwnPosition = {
  uid: string;
  callsign?: string;
  lat: number;
  lon: number;
  hae?: number;
  role?: string;
  team?: string;
  staleSeconds?: number;
  endpoint?: string;
  takv?: { device?: string; platform?: string; os?: string; version?: string };
  /** Percent. */
  battery?: number;
  /** Degrees, and metres a second. */
  course?: number | null;
  speed?: number | null;
};

export function buildCotPositionXml(own: OwnPosition, now = Date.now()): string {
  const { uid, callsign = 'QUARL', role = 'Team Member', team = 'Cyan', staleSeconds = 60, endpoint, takv } = own;
  const { battery, course, speed } = own;
  const isMoving = Number.isFinite(course) || Number.isFinite(speed);
  const numberText = (value: number | null | undefined, count: number): string =>
    decimals(Number.isFinite(value) ? Number(value) : 0, count);
  const detail = [
    writeElement('contact', { callsign, ...(endpoint && { endpoint }) }),
    endpoint ? writeElement('uid', { Droid: callsign }) : '',
    writeElement('__group', { name: team, role }),
    Number.isFinite(battery) ? writeElement('status', { battery: Math.round(Number(battery)) }) : '',
    takv ? writeElement('takv', { device: '', platform: 'QUARLITH', os: '', version: '', ...takv }) : '',
    isMoving ? writeElement('track', { course: numberText(course, 1), speed: numberText(speed, 2) }) : '',
    writeElement('precisionlocation', { altsrc: 'GPS', geopointsrc: 'GPS' }),
    writeText('remarks', 'QUARLITH'),
  ];
  return writeEvent({ uid, type: personType, how: 'm-g', point: own, staleSeconds, detail }, now);
}

export type OutgoingMarker = {
  uid: string;
  callsign?: string;
  lat: number;
  lon: number;
  cotType?: string;
  remarks?: string;
  staleSeconds?: number;
};

/** What a person has entered. */
export const enteredByHand = 'h-g-i-g-o';

export function buildCotMarkerXml(marker: OutgoingMarker, now = Date.now()): string {
  const { uid, callsign = 'QUARL marker', lat, lon, cotType, remarks, staleSeconds = 3600 } = marker;
  const detail = [writeElement('contact', { callsign }), remarks ? writeText('remarks', remarks) : ''];
  const type = cotType || 'a-f-G';
  return writeEvent({ uid, type, how: enteredByHand, point: { lat, lon }, staleSeconds, detail }, now);
}

/** A random UUID. Pages without a secure connection have no function for it. */
function makeMessageId(): string {
  const hex = Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20)}`;
}

export type OutgoingChat = {
  senderUid: string;
  callsign?: string;
  text: string;
  room?: string;
  /** For a message to one person. */
  to?: { uid: string; callsign?: string };
  messageId?: string;
};

const chatLife = 120; // seconds

/** Sent late, a message has the time at which it was written, and lives on from now. */
export function buildGeoChatXml(chat: OutgoingChat, writtenAt = Date.now()): string {
  const { senderUid, callsign = 'QUARL', text, room = allChatRooms, to } = chat;
  const { messageId = makeMessageId() } = chat;
  const id = to?.uid ?? room;
  const names = { chatroom: to ? to.callsign || to.uid : room, id, senderCallsign: callsign };
  const detail = [
    writeElement(
      '__chat',
      { parent: 'RootContactGroup', groupOwner: 'false', messageId, ...names },
      writeElement('chatgrp', { uid0: senderUid, uid1: id, id }),
    ),
    writeElement('link', { uid: senderUid, type: personType, relation: 'p-p' }),
    writeText('remarks', text, { source: `BAO.F.QUARL.${senderUid}`, to: id, time: isoSeconds(writtenAt) }),
    writeElement('__serverdestination', { destinations: '' }),
    writeElement('contact', { callsign }),
  ];
  const uid = geoChatUid(senderUid, messageId, id);
  const staleSeconds = chatLife + Math.max(0, Date.now() - writtenAt) / 1000;
  return writeEvent({ uid, type: 'b-t-f', how: enteredByHand, staleSeconds, detail }, writtenAt);
}
