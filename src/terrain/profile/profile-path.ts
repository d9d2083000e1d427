/** Points along a path, and what their elevations come to. Lengths and heights are in metres. */
import { haversineDistance, unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';

/**
 * A receiver that has lost its position says that it is at 0, 0. Such points of a line count only if the others are near
 * there too.
 */
export function leaveOutLostPoints(line: readonly LatLng[]): readonly LatLng[] {
  const others = line.filter(({ lat, lng }) => lat !== 0 || lng !== 0);
  return others.some(({ lat, lng }) => Math.hypot(lat, lng) < 5) ? line : others;
}

/** As many points, evenly spaced from the first to the last. A path without a length stays as it is. */
export function resampleLine(line: readonly LatLng[], count: number): LatLng[] {
  const points = unwrapLine(line);
  let total = 0;
  const distances = points.map((point, index) => {
    if (index > 0) total += haversineDistance(points[index - 1], point);
    return total;
  });
  if (points.length < 2 || !(total > 0)) return points;
  let end = 1; // of the segment that the next point is on
  return Array.from({ length: count }, (_, index) => {
    const target = (total * index) / (count - 1);
    while (end < points.length - 1 && distances[end] < target) end++;
    const [from, to] = [points[end - 1], points[end]];
    const length = distances[end] - distances[end - 1];
    const part = length > 0 ? Math.min(1, (target - distances[end - 1]) / length) : 0;
    return { lat: from.lat + (to.lat - from.lat) * part, lng: from.lng + (to.lng - from.lng) * part };
  });
}

export type Profile = {
  distances: number[];
  elevations: number[];
  total: number;
  min: number;
  max: number;
  gain: number;
  loss: number;
};

/** How much of the line has no elevation, from 0 to 1. */
export const missingShare = (samples: readonly (number | null)[]): number =>
  samples.filter((sample) => sample === null).length / samples.length;

/** From the elevations of evenly spaced points. Unknown ones are left out. */
export function makeProfile(samples: readonly (number | null)[], total: number): Profile {
  const known = [...samples.keys()].filter((index) => samples[index] !== null);
  const distances = known.map((index) => (total * index) / (samples.length - 1));
  const elevations = known.map((index) => samples[index] as number);
  let gain = 0;
  let loss = 0;
  for (let index = 1; index < elevations.length; index++) {
    const climb = elevations[index] - elevations[index - 1];
    if (climb > 0) gain += climb;
    else loss -= climb;
  }
  return { distances, elevations, total, min: Math.min(...elevations), max: Math.max(...elevations), gain, loss };
}

/** On foot: every 100 m up or down take as long as another kilometre. */
export function estimateHikingHours(distance: number, gain: number, loss: number, speed = 4): number {
  if (!(speed > 0)) return 0;
  return (Math.max(0, distance) / 1000 + (Math.max(0, gain) + Math.max(0, loss)) / 100) / speed;
}
