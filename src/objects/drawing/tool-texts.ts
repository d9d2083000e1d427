/** What the drawing bar says. */
import { formatDistance } from '../../core/geo/distances';
import { haversineDistance, lineLength } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { activeMode, collectedPoints, neededPoints, sketch } from './tool-state';

/** For a tool that collects points and has a `shape`. */
export function drawingStatusText(): string {
  const { shape } = activeMode() ?? {};
  const count = collectedPoints().length;
  // Only set for a buffer, whose radius is asked for before drawing; other shapes get no prefix.
  const radius = sketch.pendingBufferRadius;
  const prefix = radius ? `Buffer ${formatDistance(radius)} — ` : '';
  if (count === 0) return `${prefix}Click to add points · Double-click to finish ${shape}`;
  const points = translatePlural('{n} point', '{n} points', count);
  // An area with one point needs 3 - 1 = 2 more. At zero or below, the text offers Done instead.
  const more = neededPoints() - count;
  return more > 0
    ? prefix + translateText('{points} — {more} more for a {shape} · drag a point to move it', { points, more, shape })
    : prefix + translateText('{points} — drag a point to move it · Done to finish the {shape}', { points, shape });
}

/**
 * More than none means exactly the start here, since the second point ends the tool.
 */
export const bearingStatusText = (): string =>
  collectedPoints().length > 0
    ? translateText('Now click a second point · drag the first to adjust it')
    : translateText('Click the start point for the bearing line');

export function freehandStatusText(): string {
  // Counts finished strokes; the one under the finger joins them when it is let go.
  const count = sketch.freehandStrokes.length;
  if (count === 0) return translateText('Draw with one finger — nothing is saved until you press Done');
  return translatePlural(
    '{n} stroke — not saved yet · drag a point to reshape · Done to keep',
    '{n} strokes — not saved yet · drag a point to reshape · Done to keep',
    count,
  );
}

/** The way to the pointer and the length so far. */
export function sketchReadout(pointer: LatLng): string {
  const points = sketch.draftPoints;
  const last = points.at(-1);
  // Before the first click there is nothing to measure from, and on an empty text
  // `updateDrawingReadout` leaves the hint standing.
  if (!last) return '';
  // The total covers the placed points and not the way to the pointer: with 300 m drawn and the
  // pointer 50 m on, the segment is 50 m and the total still 300 m.
  return translateText('Seg: {formatDist} · Total: {formatDist2} · {drawPoints} pts', {
    formatDist: formatDistance(haversineDistance(last, pointer)),
    formatDist2: formatDistance(lineLength(points)),
    drawPoints: points.length,
  });
}
