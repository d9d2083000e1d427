/** The grid of tiles ends at the date line and near the poles, and so does what is downloaded. */
import type { ArchiveBounds } from '../../archives/archive-record';
import { translateText } from '../../core/i18n/translation';

export const gridEdge = 85.0511; // degrees of latitude

export const clamp = (value: number, limit: number): number => Math.min(limit, Math.max(-limit, value));

/** Markers and views beyond the date line count on, to 181 degrees and more. */
export const nearestTurn = (lng: number, reference: number): number => lng - 360 * Math.round((lng - reference) / 360);

/** The side of the date line where the middle of the area is, and the other side if the area reaches there. */
export function splitAtDateLine({ minLat, minLon, maxLat, maxLon }: ArchiveBounds): [ArchiveBounds, ArchiveBounds?] {
  const turns = 360 * Math.round((minLon + maxLon) / 720);
  const [west, east] = [minLon - turns, maxLon - turns];
  const side = (from: number, to: number): ArchiveBounds => ({
    minLat: clamp(minLat, gridEdge),
    minLon: clamp(from, 180),
    maxLat: clamp(maxLat, gridEdge),
    maxLon: clamp(to, 180),
  });
  const main = side(west, east);
  if (east - west >= 360) return [main];
  if (west < -180) return [main, side(west + 360, 180)];
  if (east > 180) return [main, side(-180, east - 360)];
  return [main];
}

export const keepInGrid = (area: ArchiveBounds): ArchiveBounds => splitAtDateLine(area)[0];

/** For questions about an archive, which has one side only. */
export const dateLineNotice = (): string =>
  translateText(
    'This view crosses the date line. Only the side with the middle of the view is saved: move the map across the line to save the other side as well.',
  );
