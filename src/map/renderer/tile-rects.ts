/** Rectangles of tiles, and the order in which a prefetch takes them: from the middle of the view outward. */
import type { TileAddress, TileRect } from '../../archives/tile-maths';

/** `buf` rings around the rectangle; `maxIdx` is the largest column and row at this zoom. */
export type RingLevel = { z: number; rect: TileRect; buf: number; maxIdx: number };

/** Ring 0 is the rectangle itself. */
export function tilesInRing({ x0, x1, y0, y1 }: TileRect, ring: number, maxIdx: number): { x: number; y: number }[] {
  if (x1 < x0 || y1 < y0) return [];
  const tiles: { x: number; y: number }[] = [];
  const add = (x: number, y: number): void => {
    if (x >= 0 && y >= 0 && x <= maxIdx && y <= maxIdx) tiles.push({ x, y });
  };
  if (ring === 0) {
    for (let x = x0; x <= x1; x++) for (let y = y0; y <= y1; y++) add(x, y);
    return tiles;
  }
  for (let x = x0 - ring; x <= x1 + ring; x++) {
    add(x, y0 - ring);
    add(x, y1 + ring);
  }
  for (let y = y0 - ring + 1; y <= y1 + ring - 1; y++) {
    add(x0 - ring, y);
    add(x1 + ring, y);
  }
  return tiles;
}

/** At most `cap` tiles: the near rings of every level come before the far rings of any. */
export function collectRingTiles(levels: readonly RingLevel[], cap: number): TileAddress[] {
  const tiles = new Map<string, TileAddress>();
  const rings = Math.max(-1, ...levels.map((level) => level.buf));
  for (let ring = 0; ring <= rings; ring++) {
    for (const { z, rect, buf, maxIdx } of levels) {
      if (buf < ring) continue;
      for (const { x, y } of tilesInRing(rect, ring, maxIdx)) {
        if (tiles.size >= cap) return [...tiles.values()];
        tiles.set(`${z}/${x}/${y}`, { z, x, y });
      }
    }
  }
  return [...tiles.values()];
}

/** The middle part of a rectangle, at least one tile. */
export function shrinkTileRect({ x0, x1, y0, y1 }: TileRect, fraction: number): TileRect {
  const part = Math.min(1, Math.max(0, fraction));
  const shrink = (first: number, last: number): [number, number] => {
    const length = last - first + 1;
    const kept = Math.max(1, Math.round(length * part));
    const start = first + Math.floor((length - kept) / 2);
    return [start, start + kept - 1];
  };
  const [left, right] = shrink(x0, x1);
  const [top, bottom] = shrink(y0, y1);
  return { x0: left, x1: right, y0: top, y1: bottom };
}

/** The centre, then one below, one above, two below and so on, within the limits. */
export function orderZoomsFromCentre(min: number, max: number, centre: number): number[] {
  const zooms: number[] = [];
  const add = (zoom: number): void => {
    if (zoom >= min && zoom <= max) zooms.push(zoom);
  };
  if (max < min) return zooms;
  add(centre);
  for (let step = 1; centre - step >= min || centre + step <= max; step++) {
    add(centre - step);
    add(centre + step);
  }
  return zooms;
}
