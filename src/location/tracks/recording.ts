/** What a recording is made of, and which positions it takes up. */
import { formatElevation } from '../../core/geo/elevations';
import { lineLength } from '../../core/geo/great-circle';
import { formatDate, formatTime } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import type { ObjectId } from '../../objects/store/map-object';
import { clockLead, fixAge } from '../position/fix-age';
import {
  isCoarseSource,
  type PositionFix,
  positionAccuracy,
  positionAltitude,
  positionSource,
  positionSpeed,
  shouldReplaceFix,
} from '../position/fixes';

export type TrackPoint = {
  lat: number;
  lng: number;
  /** Milliseconds since 1970. */
  time: number;
  /** In metres. */
  altitude: number | null;
  /** In metres per second. */
  speed: number | null;
};

export type Recording = {
  /** Also that of the track which it becomes, so that it becomes only one. */
  id: ObjectId;
  startedAt: number;
  points: TrackPoint[];
  /** The position of the last point. */
  lastFix?: PositionFix;
  /** By how much the clock was known to be ahead of the positions' stamps when the last of them came. */
  clockLead: number;
};

const intervals = { low: 30_000, medium: 10_000, high: 5000, highest: 2500 };

/** Milliseconds between two points. */
export const trackInterval = (): number => intervals[settings.trackDetail];

/** Milliseconds without a point, after which nobody should rely on the recording. */
export const longestSilence = 180_000;

/** In metres: browsers don't say when a position comes from the network, but its radius does. */
const largestRadius = 200;

const isCoarse = (fix: PositionFix): boolean =>
  isCoarseSource(positionSource(fix)) || (positionAccuracy(fix) ?? 0) > largestRadius;

/**
 * How far the clock is ahead shows after some seconds. What was recorded until then seems to be from before the start, and
 * as if hours had passed since.
 */
function correctTimes({ points, startedAt, clockLead: known }: Recording): void {
  const more = clockLead() - known;
  for (const point of more ? points : []) if (point.time < startedAt) point.time += more;
}

/** Adds a usable position as the next point, unless it comes too early or is worse than the last one. */
export function addFix(recording: Recording, fix: PositionFix): boolean {
  const { points, lastFix } = recording;
  const now = Date.now();
  const time = now - fixAge(fix);
  const last = points.at(-1);
  correctTimes(recording);
  recording.clockLead = clockLead();
  if (isCoarse(fix)) return false;
  // A clock that was set back must not hold up the track.
  if (last && last.time <= now) {
    if (time - last.time < trackInterval()) return false;
    if (!shouldReplaceFix(lastFix, fix, { prevAt: last.time, nextAt: time })) return false;
  }
  const { latitude: lat, longitude: lng } = fix.coords;
  points.push({ lat, lng, time, altitude: positionAltitude(fix), speed: positionSpeed(fix) });
  recording.lastFix = fix;
  return true;
}

export type Way = { length: number; climb: number };

/** The length and all upward steps together, in metres. */
export function measureWay(points: readonly TrackPoint[]): Way {
  const altitudes = points.flatMap(({ altitude }) => altitude ?? []);
  const steps = altitudes.slice(1).map((altitude, index) => Math.max(0, altitude - altitudes[index]));
  return { length: lineLength(points), climb: steps.reduce((climb, step) => climb + step, 0) };
}

// Texts

type Silence = [from: number, to: number];

/** A line for each time without positions: there, the track is straight or missing, and looks like ground that was searched. */
export function describeSilences(silences: readonly Silence[], startedAt: number): string {
  const day = formatDate(startedAt);
  const write = (time: number): string =>
    formatDate(time) === day ? formatTime(time) : formatDate(time, { dateStyle: 'short', timeStyle: 'short' });
  return silences
    .map(([from, to]) => translateText('No positions {from}–{to}', { from: write(from), to: write(to) }))
    .join('\n');
}

export function silenceNotes({ points, startedAt }: Recording, endedAt: number): string {
  const times = [startedAt, ...points.map(({ time }) => time), endedAt];
  const steps = times.slice(1).map((to, index): Silence => [times[index], to]);
  return describeSilences(
    steps.filter(([from, to]) => to - from > longestSilence),
    startedAt,
  );
}

const isMetric = (): boolean => settings.distUnit === 'metric';

const wayTexts = ({ length, climb }: Way): string[] => [
  isMetric() ? `${(length / 1000).toFixed(2)} km` : `${(length * 0.000621371).toFixed(2)} mi`,
  `↑${formatElevation(climb)}`,
];

const formatSpeed = (speed: number): string =>
  isMetric() ? `${(speed * 3.6).toFixed(1)} km/h` : `${(speed * 2.23694).toFixed(1)} mph`;

/** Length, climb, time and average speed. */
export function liveText(way: Way, startedAt: number): string {
  const seconds = Math.max(0, Math.floor((Date.now() - startedAt) / 1000));
  const time = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
  return [...wayTexts(way), time, formatSpeed(seconds > 0 ? way.length / seconds : 0)].join(' · ');
}

export function summaryText({ points, startedAt }: Recording, endedAt: number): string {
  const minutes = Math.floor((endedAt - startedAt) / 60_000);
  const fastest = points.reduce((most, { speed }) => Math.max(most, speed ?? 0), 0);
  return [...wayTexts(measureWay(points)), `${minutes} min`, `max ${formatSpeed(fastest)}`].join(' · ');
}
