/** Takes the known fields of a detection that came as a record: bridges and relays can send anything. */
import { isRecord } from '../../core/is-record';
import { asList } from '../checked-records';
import type { CotDetection, CotPoint } from './cot-record';

type Check = (value: unknown) => unknown;

const text: Check = (value) => (typeof value === 'string' ? value : undefined);
const number: Check = (value) => (Number.isFinite(value) ? value : undefined);

/** For what an event can lack: the value before it counts no more then. */
const orNone =
  (check: Check): Check =>
  (value) =>
    value === null ? null : check(value);

const fields =
  (checks: Record<string, Check>): Check =>
  (value) =>
    isRecord(value)
      ? Object.fromEntries(Object.entries(checks).map(([name, check]) => [name, check(value[name]) ?? null]))
      : undefined;

const isWithin = (value: unknown, limit: number): boolean => typeof value === 'number' && Math.abs(value) <= limit;

const isOnEarth = (value: unknown): value is CotPoint & Record<string, unknown> =>
  isRecord(value) && isWithin(value.lat, 90) && isWithin(value.lon, 180);

const checks: Record<Exclude<keyof CotDetection, 'type' | 'uid' | 'lat' | 'lon'>, Check> = {
  hae: number,
  callsign: text,
  remarks: text,
  score: orNone(number),
  thermal_score: orNone(number),
  rgb_score: orNone(number),
  thresholds: orNone(fields({ autoalert: number, review: number })),
  tier: orNone(text),
  source: orNone(fields({ sensor: text, mode: text, altitudeAglM: number })),
  mission: orNone(fields({ id: text, op: text })),
  media: orNone(fields({ type: text, url: text, bytes: number })),
  via: text,
  color: orNone(text),
  affiliation: text,
  takv_platform: text,
  course: orNone(number),
  endpoint: text,
  shape: fields({
    points: (value) => asList(value).filter(isOnEarth),
    stroke: text,
    fill: text,
    weight: number,
    radius: number,
  }),
  sord: orNone((value) => (isRecord(value) ? value : undefined)),
  ts: number,
  cot_type: text,
  cot_time: text,
  stale: text,
  how: text,
};

/** Null without a uid or a place on the earth. Fields that are missing stay so. */
export function checkDetection(record: unknown): CotDetection | null {
  if (!isRecord(record) || typeof record.uid !== 'string' || !record.uid || !isOnEarth(record)) return null;
  const { uid, lat, lon } = record;
  const known = Object.entries(checks).flatMap(([name, check]) => {
    const value = check(record[name]);
    return value === undefined ? [] : [[name, value]];
  });
  return { type: 'cot_detection', uid, lat, lon, ...Object.fromEntries(known) };
}
