/**
 * Joins the mesh radio with the team: the user's position and chat go out by radio, and what it hears is taken as that of
 * any TAK link is, and passed on to those. Each message crosses once: a mistake here would repeat for ever on a slow channel.
 */

import { haversineDistance } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { formatRecentTime } from '../../core/recent-time';
import { geoChatId, geoChatUid } from '../../exchange/cot/chat-id';
import { allChatRooms } from '../../exchange/cot/cot-record';
import { buildCotPositionXml, buildGeoChatXml } from '../../exchange/cot/write-event';
import { showToast } from '../../ui/toasts';
import { isLateMessage } from '../links/chat-message';
import { getRadioState } from '../links/link-hooks';
import { type OwnPosition, registerTeamLink, relayCotToTakLinks } from '../links/link-list';
import { teamEvents } from '../links/team-events';
import { listTakContacts } from '../tak/contacts';
import { type Hearing, ingestCot, isForAllRooms, takChatListeners } from '../tak/ingest';
import { isRecentPosition, ownTakFields, ownTakUid } from '../tak/own-tak';
import { readCot } from '../tak/receive';
import { hasSeenChat, noteSeenChat } from '../tak/seen-chats';
import { broadcastNode, type PacketMeta, ports, type RadioEvent } from './radio-event';
import type { RadioLink } from './radio-link';
import { longestPayload, MeshRadioSession, type MeshRadioState } from './radio-session';
import { meshNodeId } from './read-packets';
import { meshRoleIndex, meshRoleName, meshTeamIndex, meshTeamName } from './tak-groups';
import { encodeTakChatPacket, encodeTakPli, type TakChatPacket } from './write-packets';

const shortestPause = 15_000; // ms between two reports of the position
const longestPause = 120_000; // ms, for someone who stands still
const movement = 25; // metres
const longestChat = 180; // characters
const takLife = 600; // seconds
const nodeLife = 1800; // seconds

const state = moduleState(() => ({
  session: new MeshRadioSession({ onEvent: handleRadioEvent, onState: onRadioStateChange }),
  lastReport: null as (LatLng & { at: number }) | null,
  wasReady: false,
}));

getRadioState.connect(() => {
  const { session } = state;
  return {
    state: session.state,
    where: session.where,
    error: session.error,
    name: session.myNode ? session.nodeName(session.myNode) : '',
    nodes: Math.max(0, session.nodeCount - 1),
    contacts: listTakContacts().filter(({ heardBy }) => heardBy === 'radio').length,
  };
});

/** True when the radio was opened. Otherwise its state tells why not. */
export const openRadio = (link: RadioLink): Promise<boolean> => state.session.open(link);
export const disconnectRadio = (): void => state.session.close();

function onRadioStateChange(now: MeshRadioState): void {
  const { where, error } = state.session;
  // Who has closed it themselves knows.
  if (now === 'off' && error && state.wasReady) {
    showToast(translateText('The radio ({where}) went away.', { where }), { type: 'warn', duration: 9000 });
  }
  if (now === 'off') state.wasReady = false;
  if (now === 'ready') Object.assign(state, { lastReport: null, wasReady: true });
  teamEvents.status.tell();
  teamEvents.radio.tell();
}

export function sendRadioPosition(position: OwnPosition): void {
  const { session, lastReport } = state;
  const now = Date.now();
  if (!session.ready || !isRecentPosition(position)) return;
  const pause = lastReport ? now - lastReport.at : longestPause;
  const hasMoved = !lastReport || haversineDistance(lastReport, position) >= movement;
  if (pause < (hasMoved ? shortestPause : longestPause)) return;
  const { uid, callsign, role, team } = ownTakFields();
  const { lat, lng, heading: course } = position;
  const report = { uid, callsign, role: meshRoleIndex(role), team: meshTeamIndex(team), lat, lon: lng, course };
  if (session.send(ports.atak, encodeTakPli(report))) state.lastReport = { lat, lng, at: now };
}

/** A packet is short. Who reads a text that was cut for it sees that. */
function fitChat(chat: TakChatPacket): Uint8Array {
  const letters = [...chat.message];
  for (let count = Math.min(letters.length, longestChat); count > 0; count--) {
    const message = count < letters.length ? `${letters.slice(0, count - 1).join('')}…` : chat.message;
    const packet = encodeTakChatPacket({ ...chat, message });
    if (packet.length <= longestPayload) return packet;
  }
  return new Uint8Array();
}

export function sendRadioChat({ uid, callsign, message, messageId = '' }: TakChatPacket): boolean {
  if (!state.session.ready || !message) return false;
  noteSeenChat(geoChatUid(uid, messageId));
  return state.session.send(ports.atak, fitChat({ uid, callsign, message, messageId }));
}

const toDegrees = (value: number): number => value / 1e7;
const nodePrefix = 'MESHTASTIC-';
const radioNodeUid = (node: number): string => nodePrefix + meshNodeId(node);
const radioMessageId = ({ from, id }: PacketMeta): string => `mt-${meshNodeId(from).slice(1)}-${id}`;

/** Radios send 0 for a direction that isn't known: that is not north. */
const headingOf = (course: number | null, speed: number | null) => (course ? { course, speed } : {});

const firstRadioTime = Date.UTC(2020, 0, 1);

/** Milliseconds, of the first time that can be true. A radio without a fix or an app doesn't know any: it means now. */
function readRadioTime(...seconds: (number | null | undefined)[]): number {
  const now = Date.now();
  const times = seconds.map((time) => Number(time) * 1000);
  return times.find((time) => time >= firstRadioTime && time < now) ?? now;
}

/** What a packet says as a CoT event. Null for what isn't meant for everybody. */
function toCot(event: RadioEvent & { meta: PacketMeta }): string | null {
  const { meta } = event;
  const name = state.session.nodeName(meta.from);
  if (event.kind === 'cotXml') return event.xml;
  if (event.kind === 'takPli') {
    const { uid, callsign, latitudeI, longitudeI, altitude, team, role, battery, course, speed } = event.pli;
    const report = {
      uid,
      callsign: callsign || name,
      lat: toDegrees(latitudeI),
      lon: toDegrees(longitudeI),
      hae: altitude,
      team: meshTeamName(team),
      role: meshRoleName(role),
      battery: battery ?? undefined,
      ...headingOf(course, speed),
      staleSeconds: takLife,
    };
    return buildCotPositionXml(report, readRadioTime(meta.time));
  }
  if (event.kind === 'position') {
    const { latitudeI, longitudeI, altitude, groundSpeed, groundTrack, time } = event.position;
    const report = {
      uid: radioNodeUid(meta.from),
      callsign: name,
      lat: toDegrees(latitudeI),
      lon: toDegrees(longitudeI),
      hae: altitude ?? 0,
      ...headingOf(groundTrack && groundTrack / 1e5, groundSpeed),
      staleSeconds: nodeLife,
    };
    return buildCotPositionXml(report, readRadioTime(time, meta.time));
  }
  if (event.kind === 'takChat') {
    const { uid, callsign, message, to, messageId } = event.chat;
    if (to !== allChatRooms) return null;
    const id = messageId || radioMessageId(meta);
    const chat = { senderUid: uid, callsign: callsign || name, text: message, messageId: id };
    return buildGeoChatXml(chat, readRadioTime(meta.time));
  }
  if (event.kind === 'text' && event.text && meta.to === broadcastNode) {
    const senderUid = radioNodeUid(meta.from);
    const chat = { senderUid, callsign: name, text: event.text, messageId: radioMessageId(meta) };
    return buildGeoChatXml(chat, readRadioTime(meta.time));
  }
  return null;
}

function handleRadioEvent(event: RadioEvent): void {
  if (event.kind === 'configComplete' || event.kind === 'user') teamEvents.radio.tell();
  if (!('meta' in event) || (state.session.myNode && event.meta.from === state.session.myNode)) return;
  const cot = toCot(event);
  if (cot) injectRadioCot(cot);
}

/** Takes an event that the radio has heard, and passes it on. */
function injectRadioCot(event: string): void {
  const record = readCot(event, 'radio');
  if (!record) return;
  const sender = record.type === 'cot_chat' ? record.sender_uid : record.type === 'cot_detection' ? record.uid : '';
  if (sender === ownTakUid() || (record.type === 'cot_chat' && hasSeenChat(record.uid))) return;
  const hearing: Hearing = { heardBy: 'radio' };
  if (record.type === 'cot_chat') noteSeenChat(record.uid);
  ingestCot(record, hearing);
  relayCotToTakLinks(event);
}

takChatListeners.add((chat, { heardBy }) => {
  if (heardBy || !state.session.ready || !chat.uid || hasSeenChat(chat.uid) || !isForAllRooms(chat)) return;
  const sender = chat.sender_uid || chat.uid;
  if (sender.includes(nodePrefix)) return; // a text that another radio has heard, and passed on
  noteSeenChat(chat.uid);
  sendRadioChat({
    uid: sender,
    callsign: chat.from || 'TAK',
    message: isLateMessage(chat) ? `${formatRecentTime(chat.ts)} ${chat.text}` : chat.text, // packets have no time
    messageId: chat.uid.split('.').at(-1),
  });
});

registerTeamLink({
  status: () => (state.session.ready ? 'open' : 'closed'),
  hearsCot: true,
  sendPosition: sendRadioPosition,
  sendChat(message) {
    const { uid, callsign } = ownTakFields();
    return sendRadioChat({ uid, callsign, message: message.content, messageId: geoChatId(message.id) });
  },
});
