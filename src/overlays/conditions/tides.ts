/** The level of the sea at a place, now and at the next high and low water, from a marine model. */
import { feetPerMetre } from '../../core/geo/elevations';
import { wrapLongitude } from '../../core/geo/utm';
import { formatDate, formatTime } from '../../core/i18n/locale-formatting';
import { fetchJsonWithTimeout } from '../../core/service-requests';
import { services } from '../../core/services';
import { toForecastPlace } from './current-weather';

/** `t` in milliseconds since 1970, `h` in metres above mean sea level. */
type TideLevel = { t: number; h: number };
export type TideForecast = {
  cur: number | null;
  rising: boolean | null;
  nextHigh: TideLevel | null;
  nextLow: TideLevel | null;
};

/** The model answers for the nearest sea, however far that is. In degrees. */
const farthestSea = 0.6;
const fewestLevels = 8;

export async function fetchTideForecast(lat: number, lng: number): Promise<TideForecast> {
  const query = new URLSearchParams({
    latitude: toForecastPlace(lat),
    longitude: toForecastPlace(lng),
    hourly: 'sea_level_height_msl',
    timeformat: 'unixtime',
    forecast_days: '3',
    cell_selection: 'sea',
  });
  const answer = await fetchJsonWithTimeout(`${services.openMeteoMarine}/v1/marine?${query}`, 8000);
  const { latitude, longitude, hourly } = answer as {
    latitude?: number;
    longitude?: number;
    hourly?: { time?: number[]; sea_level_height_msl?: (number | null)[] };
  };
  if (typeof latitude === 'number' && typeof longitude === 'number') {
    const east = wrapLongitude(longitude - lng) * Math.cos((lat * Math.PI) / 180);
    if (Math.hypot(latitude - lat, east) > farthestSea) throw new Error('no tide coverage here');
  }
  const { time, sea_level_height_msl: heights } = hourly ?? {};
  if (!Array.isArray(time) || !Array.isArray(heights)) throw new Error('no tide data');
  const levels = time.flatMap((seconds, index) => {
    const h = heights[index];
    return typeof h === 'number' ? [{ t: seconds * 1000, h }] : [];
  });
  if (levels.length < fewestLevels) throw new Error('no tide coverage here');
  return readTide(levels, Date.now());
}

function readTide(levels: TideLevel[], now: number): TideForecast {
  const tide: TideForecast = { ...levelAt(levels, now), nextHigh: null, nextLow: null };
  for (const [index, level] of levels.entries()) {
    const [before, after] = [levels[index - 1], levels[index + 1]];
    if (!before || !after) continue;
    const turn = turnOfTide(before, level, after);
    if (turn.t <= now) continue;
    if (level.h >= before.h && level.h >= after.h) tide.nextHigh ??= turn;
    if (level.h <= before.h && level.h <= after.h) tide.nextLow ??= turn;
  }
  if (tide.cur === null && !tide.nextHigh && !tide.nextLow) throw new Error('no tide data');
  return tide;
}

function levelAt(levels: TideLevel[], now: number): Pick<TideForecast, 'cur' | 'rising'> {
  const index = levels.findIndex(({ t }, place) => place > 0 && t >= now && levels[place - 1].t <= now);
  if (index < 0) return { cur: null, rising: null };
  const [before, after] = [levels[index - 1], levels[index]];
  const part = after.t === before.t ? 1 : (now - before.t) / (after.t - before.t);
  return { cur: before.h + part * (after.h - before.h), rising: after.h > before.h };
}

/** Between the hours: the top of the parabola through the three levels. */
function turnOfTide(before: TideLevel, level: TideLevel, after: TideLevel): TideLevel {
  const bend = before.h - 2 * level.h + after.h;
  const shift = bend === 0 ? 0 : Math.max(-1, Math.min(1, (0.5 * (before.h - after.h)) / bend));
  return { t: level.t + shift * (after.t - level.t), h: level.h - 0.25 * (before.h - after.h) * shift };
}

export const formatTideHeight = (metres: number): string =>
  `${(metres * feetPerMetre).toFixed(1)} ft / ${metres.toFixed(2)} m`;

/** With the day of the week when that isn't today. */
export function formatTideTime(time: number): string {
  const clock = formatTime(time);
  const isToday = new Date(time).getDate() === new Date().getDate();
  return isToday ? clock : `${formatDate(time, { weekday: 'short' })} ${clock}`;
}
