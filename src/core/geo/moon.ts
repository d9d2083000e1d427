/** The moon's phase and its rise and set, by a low-precision series that needs no network. Angles are in radians. */
import { markForTranslation } from '../i18n/translation';
import {
  altitudeAngle,
  daysSinceJ2000,
  eclipticDeclination,
  obliquity,
  rightAscension,
  type SkyPosition,
  siderealTime,
  sunCoordinates,
} from './sun';

const degree = Math.PI / 180;
const hour = 3_600_000;
/** The altitude at which the moon counts as risen. */
const horizon = 0.133 * degree;
const maxRefraction = 0.1 * degree;

const { atan2, cos, sin, sqrt, tan } = Math;

/** `distance` in kilometres. */
export function moonCoordinates(days: number): SkyPosition & { distance: number } {
  const meanLongitude = (218.316 + 13.176396 * days) * degree;
  const anomaly = (134.963 + 13.064993 * days) * degree;
  const fromNode = (93.272 + 13.22935 * days) * degree;
  const longitude = meanLongitude + 6.289 * degree * sin(anomaly);
  const latitude = 5.128 * degree * sin(fromNode);
  return {
    rightAscension: rightAscension(longitude, latitude),
    declination: eclipticDeclination(longitude, latitude),
    distance: 385_001 - 20_905 * cos(anomaly),
  };
}

export function moonAltitude(time: number, lat: number, lng: number): number {
  const days = daysSinceJ2000(time);
  const moon = moonCoordinates(days);
  const hourAngle = siderealTime(days, -lng * degree) - moon.rightAscension;
  const altitude = altitudeAngle(hourAngle, lat * degree, moon.declination);
  const refraction = (0.017 * degree) / tan(altitude + (10.26 * degree) / (altitude + 5.1 * degree));
  // Just below the horizon the formula has poles, which would move a rise or set by up to an hour.
  return altitude + Math.max(-maxRefraction, Math.min(maxRefraction, refraction));
}

export type MoonTimes = { rise: Date | null; set: Date | null; alwaysUp: boolean; alwaysDown: boolean };

/** For the calendar day of the date in the device's time zone. */
export function moonTimes(lat: number, lng: number, date = new Date()): MoonTimes {
  const midnight = new Date(date).setHours(0, 0, 0, 0);
  const heightAt = (hours: number): number => moonAltitude(midnight + hours * hour, lat, lng) - horizon;
  let rise: number | undefined;
  let set: number | undefined;
  let before = heightAt(0);

  for (let middle = 1; middle < 24 && (rise === undefined || set === undefined); middle += 2) {
    const after = heightAt(middle + 1);
    const { crossings, extreme } = fitParabola(before, heightAt(middle), after);
    if (crossings.length === 1) {
      if (before < 0) rise = middle + crossings[0];
      else set = middle + crossings[0];
    } else if (crossings.length === 2) {
      const [first, second] = crossings;
      rise = middle + (extreme < 0 ? second : first);
      set = middle + (extreme < 0 ? first : second);
    }
    before = after;
  }

  const timeOf = (hours?: number): Date | null => (hours === undefined ? null : new Date(midnight + hours * hour));
  // Without a crossing, every height of the day has the sign of the last one.
  const crossed = rise !== undefined || set !== undefined;
  return {
    rise: timeOf(rise),
    set: timeOf(set),
    alwaysUp: !crossed && before > 0,
    alwaysDown: !crossed && before <= 0,
  };
}

/** The parabola through the heights at -1, 0 and 1: where it crosses zero between them, and its extreme height. */
function fitParabola(before: number, middle: number, after: number): { crossings: number[]; extreme: number } {
  const a = (before + after) / 2 - middle;
  const b = (after - before) / 2;
  const vertex = -b / (2 * a);
  const discriminant = b * b - 4 * a * middle;
  const halfWidth = sqrt(discriminant) / (2 * Math.abs(a)); // NaN without a crossing
  const crossings = [vertex - halfWidth, vertex + halfWidth].filter((x) => Math.abs(x) <= 1);
  return { crossings, extreme: (a * vertex + b) * vertex + middle };
}

/** Each name with the phase below which it holds; 0 is new moon and 0.5 full moon. */
export const moonPhaseNames: readonly (readonly [number, string])[] = [
  [0.0625, markForTranslation('New moon')],
  [0.1875, markForTranslation('Waxing crescent')],
  [0.3125, markForTranslation('First quarter')],
  [0.4375, markForTranslation('Waxing gibbous')],
  [0.5625, markForTranslation('Full moon')],
  [0.6875, markForTranslation('Waning gibbous')],
  [0.8125, markForTranslation('Last quarter')],
  [0.9375, markForTranslation('Waning crescent')],
  [1.0001, markForTranslation('New moon')],
];

export const moonPhaseName = (phase: number): string => moonPhaseNames.find(([bound]) => phase < bound)?.[1] ?? '';

export type MoonIllumination = {
  /** 0 new, 0.25 first quarter, 0.5 full, 0.75 last quarter. */
  phase: number;
  /** The part of the disc that is lit, 0 to 1. */
  fraction: number;
  /** In English; translated where it is shown. */
  name: string;
};

export function moonIllumination(date = new Date()): MoonIllumination {
  const days = daysSinceJ2000(date.getTime());
  const sun = sunCoordinates(days);
  const moon = moonCoordinates(days);
  const turn = 2 * Math.PI;
  const phase = ((((eclipticLongitude(moon) - eclipticLongitude(sun)) / turn) % 1) + 1) % 1;
  // The sun is so far away that the lit part follows from the angle between the two as we see them.
  const cosElongation =
    sin(sun.declination) * sin(moon.declination) +
    cos(sun.declination) * cos(moon.declination) * cos(sun.rightAscension - moon.rightAscension);
  return { phase, fraction: (1 - cosElongation) / 2, name: moonPhaseName(phase) };
}

const eclipticLongitude = ({ rightAscension, declination }: SkyPosition): number =>
  atan2(sin(rightAscension) * cos(obliquity) + tan(declination) * sin(obliquity), cos(rightAscension));
