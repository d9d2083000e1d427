/** The lines of the UTM grid in a view, of the zone in which its centre lies. */
import type { LatLng } from '../../core/geo/lat-lng';
import { latLngToUtmInZone, utmToLatLng, wrapLongitude } from '../../core/geo/utm';
import type { ViewBounds } from '../../map/lat-lng-bounds';

export type GridLine = { text: string; points: LatLng[] };

const mostLines = 80; // in each direction
const segments = 8;

/** In metres; undefined where the map shows too much for a grid. */
export function utmGridSpacing(zoom: number): number | undefined {
  if (zoom >= 14) return 1000;
  if (zoom >= 11) return 10_000;
  return zoom >= 8 ? 100_000 : undefined;
}

/** Undefined when the grid would need too many lines, as in a view across the equator. */
export function buildGridLines(view: ViewBounds, centre: LatLng, spacing: number): GridLine[] | undefined {
  const zone = Math.floor((wrapLongitude(centre.lng) + 180) / 6) + 1;
  const isNorth = centre.lat >= 0;
  const corners = [view.getSouthWest(), view.getSouthEast(), view.getNorthWest(), view.getNorthEast()].map(
    ({ lat, lng }) => latLngToUtmInZone(lat, lng, zone),
  );
  const range = (values: number[]): Range => [Math.min(...values), Math.max(...values)];
  const eastings = range(corners.map(({ x }) => x));
  const northings = range(corners.map(({ y }) => y));
  if ([eastings, northings].some(([from, to]) => (to - from) / spacing > mostLines)) return undefined;

  const place = (x: number, y: number): LatLng => utmToLatLng(zone, isNorth, x, y);
  return [
    ...multiples(eastings, spacing).map((x) => makeLine(x, northings, (y) => place(x, y))),
    ...multiples(northings, spacing).map((y) => makeLine(y, eastings, (x) => place(x, y))),
  ];
}

type Range = [from: number, to: number];

function multiples([from, to]: Range, spacing: number): number[] {
  const first = Math.ceil(from / spacing);
  return Array.from({ length: Math.max(0, Math.floor(to / spacing) - first + 1) }, (_, i) => (first + i) * spacing);
}

const makeLine = (value: number, [from, to]: Range, place: (along: number) => LatLng): GridLine => ({
  text: String(Math.round(value / 1000)),
  points: Array.from({ length: segments + 1 }, (_, i) => place(from + ((to - from) * i) / segments)),
});
