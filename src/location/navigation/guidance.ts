/** The way that is left along a line. Lengths are metres, also places on the line: they count from its start. */
import { haversineDistance, initialBearing } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { nearestOnSegment } from './ground';

export type Guidance = {
  /** True, in degrees. */
  bearing: number;
  distance: number;
  /** From the user to the end. */
  path: LatLng[];
};

/** A line whose length is known up to each of its points, of which there are two or more. */
export type MeasuredLine = { points: readonly LatLng[]; places: readonly number[] };

/** How far along the line the user has come, and where they were then. */
export type Progress = { along: number; at: LatLng };

/** So near, a point counts as reached. */
export const arrivalDistance = 10;
/** Passes of a line that are so equally near can't be told apart by the distance. */
const passTolerance = 50;

export const guideToPoint = (position: LatLng, point: LatLng): Guidance => ({
  bearing: initialBearing(position, point),
  distance: haversineDistance(position, point),
  path: [position, point],
});

/** `progress` is what the last call returned, or null at the start. */
export function guideAlongLine(
  position: LatLng,
  line: MeasuredLine,
  progress: Progress | null,
): Guidance & { progress: Progress } {
  const { points, places } = line;
  const nearest = findPass(position, line, progress?.along ?? 0);
  let next = nearest.segment + 1;
  while (next < points.length - 1 && haversineDistance(position, points[next]) < arrivalDistance) next++;
  const { bearing, distance, path } = guideToPoint(position, points[next]);
  return {
    bearing,
    distance: distance + places[points.length - 1] - places[next],
    path: [...path, ...points.slice(next + 1)],
    progress: advance(progress, { along: nearest.along, at: position }),
  };
}

export function measureLine(points: readonly LatLng[]): MeasuredLine {
  let along = 0;
  const places = points.map((point, index) => {
    if (index > 0) along += haversineDistance(points[index - 1], point);
    return along;
  });
  return { points, places };
}

/**
 * The nearest place on the line. A loop, or a way out and back, passes the user more than once: the pass counts that is
 * next along the line, and rather one ahead than one behind, since near the turn both are as far.
 */
function findPass(position: LatLng, { points, places }: MeasuredLine, reached: number) {
  const candidates = points.slice(1).map((end, segment) => {
    const { distance, fraction } = nearestOnSegment(position, points[segment], end);
    return { segment, distance, along: places[segment] + fraction * (places[segment + 1] - places[segment]) };
  });
  const least = candidates.reduce((distance, candidate) => Math.min(distance, candidate.distance), Infinity);
  const cost = ({ along, distance }: (typeof candidates)[number]): number =>
    (along < reached ? 2 * (reached - along) : along - reached) + 4 * (distance - least);
  return candidates
    .filter(({ distance }) => distance <= least + passTolerance)
    .reduce((best, candidate) => (cost(candidate) < cost(best) ? candidate : best));
}

/** Nobody comes much further along a line than they have moved: a few steps back from the start of a loop aren't its end. */
function advance(before: Progress | null, now: Progress): Progress {
  if (!before) return now;
  const most = before.along + 100 + 4 * haversineDistance(before.at, now.at);
  return now.along > before.along && now.along <= most ? now : before;
}
