/**
 * Calls for help from TAK devices. Each stands where its caller was last, as the call says or the caller's own reports, with
 * the time of that place.
 */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import type { CotDetection } from '../../exchange/cot/cot-record';
import { announceEmergency, announceNotice } from './announcements';
import {
  findTakContact,
  isPlaced,
  isSeenEarlier,
  moveContact,
  noteContact,
  removeContact,
  type TakContact,
} from './contacts';

/** `isReplay`: a server sends all that it has to a device that has just come. */
type Hearing = { heardBy?: string; isReplay?: boolean };

/** The maps by the uid of a call. */
const state = moduleState(() => ({
  /** A server keeps some, and repeats them after each gap. Another link can bring them later. */
  events: new Set<string>(),
  /** Who has told their own position. */
  reporters: new Set<string>(),
  endedAt: new Map<string, number>(),
  /** The latest report of the caller's place, and the latest that the call itself has brought. */
  places: new Map<string, TakContact>(),
  said: new Map<string, TakContact>(),
  /** How well the place was known when the user was told. */
  told: new Map<string, number>(),
}));

const callEnding = '-9-1-1';

/** Whether it was heard before. */
function noteEvent({ uid, cot_type, cot_time }: CotDetection): boolean {
  const event = `${uid} ${cot_type} ${cot_time}`;
  const isHeard = state.events.has(event);
  state.events.add(event);
  return isHeard;
}

const longestLag = 120_000; // ms

/** By the clock of who calls. What is older by more than the lag of a link was kept, or that clock was set back. */
function isLate(report: TakContact, known: TakContact, isKept: boolean): boolean {
  const [time, knownTime] = [report, known].map(({ cot_time, ts }) => Date.parse(cot_time ?? '') || ts);
  return time < knownTime && (isKept || knownTime - time < longestLag);
}

/** True when it tells where the caller is now. Who calls from a gorge or a building can have no position, and sends 0, 0. */
function notePlace(uid: string, report?: TakContact, isKept = false): boolean {
  const known = state.places.get(uid);
  if (!(report?.lat || report?.lon) || (known && isLate(report, known, isKept))) return false;
  state.places.set(uid, report);
  return true;
}

/** What is repeated after a silence is told again, but not what a server has kept. */
export function ingestEmergency(record: CotDetection, { heardBy, isReplay }: Hearing): void {
  const { uid, cot_time: time = '' } = record;
  const isHeard = noteEvent(record);
  const hasEnded = Date.parse(time) <= (state.endedAt.get(uid) ?? 0);
  if (isReplay ? isHeard || hasEnded : isHeard && hasEnded) return;
  const known = findTakContact(uid);
  const caller = uid.replace(callEnding, '');
  if (!known) notePlace(uid, findTakContact(caller), true);
  const call = noteContact({ ...record, score: null }, heardBy); // nobody has measured how sure it is
  const said = state.said.get(uid);
  // Servers repeat a call as it was, with the time of now, while the caller moves on: then the caller's own reports count.
  const isSaidAgain = state.reporters.has(caller) && call.lat === said?.lat && call.lon === said.lon;
  if (!isSaidAgain && notePlace(uid, call, isReplay)) state.said.set(uid, call);
  placeCall(call, !known || known.frozen);
}

/** After each report of somebody's own position: not every call is repeated. */
export function followCaller(uid: string, { isReplay }: Hearing): void {
  state.reporters.add(uid);
  const call = findTakContact(uid + callEnding);
  if (call && notePlace(call.uid, findTakContact(uid), isReplay)) placeCall(call);
}

/** The user is told once, and again when the place becomes known, or is no longer one of long ago. */
function placeCall(noted: TakContact, isNew = false): void {
  const { uid, ts } = noted;
  const call = moveContact(noted, state.places.get(uid) ?? { lat: Number.NaN, lon: Number.NaN, ts });
  const knowledge = isPlaced(call) ? (isSeenEarlier(call) ? 1 : 2) : 0;
  if (!isNew && knowledge <= (state.told.get(uid) ?? 0)) return;
  state.told.set(uid, knowledge);
  announceEmergency(call);
}

/** Of several calls, this can be the end of an earlier one. */
export function endEmergency(record: CotDetection, { isReplay }: Hearing): void {
  const { uid, cot_time: time = '' } = record;
  const isHeard = noteEvent(record);
  const endedAt = Date.parse(time);
  state.endedAt.set(uid, Math.min(endedAt, Date.now())); // a clock that runs ahead can be set right before the next call
  const call = findTakContact(uid);
  if ((isReplay || isHeard) && endedAt < Date.parse(call?.cot_time ?? '')) return;
  for (const places of [state.places, state.said]) places.delete(uid);
  if (!call) return;
  removeContact(uid);
  announceNotice({
    title: translateText('Emergency call ended'),
    text: call.callsign,
    tag: `emergency:${uid}`,
    lat: call.lat,
    lon: call.lon,
  });
}
