/** Boxes of latitudes and longitudes. */
import { toLatLng } from '../core/geo/geo-helpers';
import type { LatLng, PointInput } from '../core/geo/lat-lng';

/** Doesn't change: `pad` returns a new one. */
export interface LatLngBounds {
  getSouth(): number;
  getNorth(): number;
  getWest(): number;
  getEast(): number;
  getSouthWest(): LatLng;
  getNorthEast(): LatLng;
  getNorthWest(): LatLng;
  getSouthEast(): LatLng;
  getCenter(): LatLng;
  /** Edges included. */
  contains(point: unknown): boolean;
  /** Moves each side outward by this part of the span. */
  pad(fraction: number): LatLngBounds;
  toArray(): Corners;
}

/**
 * What `MapView.getBounds` promises; `toLatLngBounds` needs no more than this to recognise bounds.
 */
export type ViewBounds = Omit<LatLngBounds, 'contains' | 'toArray'>;

/** Bounds, or any points that they must enclose. */
export type BoundsLike = ViewBounds | LatLng | readonly PointInput[];

type Corners = [southWest: [number, number], northEast: [number, number]];

/**
 * Neither sorts nor checks the sides: the caller must give south and west as the lower values.
 */
export function makeBounds(south: number, west: number, north: number, east: number): LatLngBounds {
  return {
    getSouth: () => south,
    getNorth: () => north,
    getWest: () => west,
    getEast: () => east,
    getSouthWest: () => ({ lat: south, lng: west }),
    getNorthEast: () => ({ lat: north, lng: east }),
    getNorthWest: () => ({ lat: north, lng: west }),
    getSouthEast: () => ({ lat: south, lng: east }),
    getCenter: () => ({ lat: (south + north) / 2, lng: (west + east) / 2 }),
    contains(point) {
      const { lat, lng } = toLatLng(point);
      // Any comparison with NaN is false, so a point with such a coordinate lies outside.
      return south <= lat && lat <= north && west <= lng && lng <= east;
    },
    pad(fraction) {
      // Added on both sides, so `pad(0.5)` doubles the span: latitudes 10 to 30 become 0 to 40.
      const height = (north - south) * fraction;
      const width = (east - west) * fraction;
      return makeBounds(south - height, west - width, north + height, east + width);
    },
    toArray: () => [
      [south, west],
      [north, east],
    ],
  };
}

const isBounds = (value: unknown): value is LatLngBounds =>
  typeof (value as LatLngBounds | null | undefined)?.getSouth === 'function';

export function toLatLngBounds(bounds: BoundsLike): LatLngBounds {
  // Handed back as it is, not copied.
  if (isBounds(bounds)) return bounds;
  // The sides start inside out, so that the first usable point sets all four.
  let south = Infinity;
  let west = Infinity;
  let north = -Infinity;
  let east = -Infinity;
  // An array is always a list of points: `[10, 20]` means two unusable points, not one pair.
  for (const point of Array.isArray(bounds) ? bounds : [bounds]) {
    const { lat, lng } = toLatLng(point);
    // One NaN would spread through `Math.min` and `Math.max` and spoil the whole box.
    if (!Number.isFinite(lat) || !Number.isFinite(lng)) continue;
    south = Math.min(south, lat);
    west = Math.min(west, lng);
    north = Math.max(north, lat);
    east = Math.max(east, lng);
  }
  // The four sides change together, so the latitudes alone tell whether a point was usable.
  // Without one, the box shrinks to 0, 0.
  return south <= north ? makeBounds(south, west, north, east) : makeBounds(0, 0, 0, 0);
}

/** Longitude first, as the renderer takes it. */
export function boundsToArray(bounds: BoundsLike): Corners {
  // Latitudes 10 to 30 and longitudes 20 to 60 give [20, 10] and [60, 30].
  const box = toLatLngBounds(bounds);
  return [
    [box.getWest(), box.getSouth()],
    [box.getEast(), box.getNorth()],
  ];
}
