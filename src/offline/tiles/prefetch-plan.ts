/** Which tiles a prefetch takes, in the order of their worth: the view itself, then rings around it, zoom by zoom. */
import type { ArchiveBounds } from '../../archives/archive-record';
import { fillTileUrl, type TileRect, tilesInBounds } from '../../archives/tile-maths';
import { collectRingTiles, orderZoomsFromCentre, type RingLevel, shrinkTileRect } from '../../map/renderer/tile-rects';
import type { TileSource } from './tile-sources';

export type PrefetchPlan = {
  bounds: ArchiveBounds;
  /** The map's zoom, as a whole number. */
  zoom: number;
  isDeep: boolean;
  /** Of the device: a smaller one makes fewer rings. */
  bufferScale: number;
  /** The most tiles of all sources together. */
  cap: number;
};

export type RasterPlan = PrefetchPlan & {
  /** How many zoom levels the tiles are deeper than the map's zoom. */
  zoomOffset: number;
  /** How many tiles further the view will soon be, as the map is being moved. */
  lead: { x: number; y: number };
};

const topZoom = 19;
const firstRingZoom = 10;

// Rings around the view at the map's zoom, one level away from it, two away and so on; the last number is for the rest.
const rasterRings = { deep: [22, 14, 10, 6, 4], fast: [3, 3, 2, 1] };
const vectorRings = { deep: [12, 8, 5, 3], fast: [3, 4, 3] };

const stretch = ({ x0, x1, y0, y1 }: TileRect, { x, y }: { x: number; y: number }): TileRect => ({
  x0: x0 + Math.min(0, x),
  x1: x1 + Math.max(0, x),
  y0: y0 + Math.min(0, y),
  y1: y1 + Math.max(0, y),
});

function zoomRange({ zoom, isDeep }: PrefetchPlan): { min: number; max: number } {
  const [below, above] = isDeep ? [5, 4] : [3, 3];
  return { min: Math.max(1, zoom - below), max: Math.min(topZoom, zoom + above) };
}

function ringLevel(plan: PrefetchPlan, rings: typeof rasterRings, zoom: number, z: number): RingLevel {
  const distance = Math.abs(zoom - plan.zoom);
  const depths = plan.isDeep ? rings.deep : rings.fast;
  const depth = depths[Math.min(distance, depths.length - 1)];
  const rect = tilesInBounds(plan.bounds, z);
  return {
    z,
    // After zooming in, only the middle of the view is still in view.
    rect: zoom > plan.zoom ? shrinkTileRect(rect, 1 / 2 ** distance) : rect,
    buf: Math.max(1, Math.round(depth * plan.bufferScale)),
    maxIdx: 2 ** z - 1,
  };
}

function rasterLevels(plan: RasterPlan, { maxZoom }: TileSource): RingLevel[] {
  const { min, max } = zoomRange(plan);
  // At its highest zooms, the map stretches the source's last tiles.
  const tileZoom = (zoom: number) => Math.min(zoom + plan.zoomOffset, maxZoom);
  const levels = orderZoomsFromCentre(Math.max(firstRingZoom, min), Math.min(max, maxZoom), plan.zoom).map((zoom) => {
    const level = ringLevel(plan, rasterRings, zoom, tileZoom(zoom));
    return zoom === plan.zoom ? { ...level, rect: stretch(level.rect, plan.lead) } : level;
  });
  if (!plan.isDeep) return levels;
  for (let zoom = 1; zoom <= Math.min(firstRingZoom - 1, max, maxZoom); zoom++) {
    const z = tileZoom(zoom);
    levels.push({ z, rect: tilesInBounds(plan.bounds, z), buf: 0, maxIdx: 2 ** z - 1 });
  }
  return levels;
}

function vectorLevels(plan: PrefetchPlan, { maxZoom }: TileSource): RingLevel[] {
  const { min, max } = zoomRange(plan);
  return orderZoomsFromCentre(min, Math.min(Math.max(min, max), maxZoom), plan.zoom).map((zoom) =>
    ringLevel(plan, vectorRings, zoom, zoom),
  );
}

/** Each source gets an equal part of the cap. */
function planUrls<Plan extends PrefetchPlan>(
  plan: Plan,
  sources: TileSource[],
  levelsOf: (plan: Plan, source: TileSource) => RingLevel[],
): { queued: number; urls: string[] } {
  const share = Math.max(1, Math.ceil(plan.cap / sources.length));
  const urls = sources.flatMap((source) =>
    collectRingTiles(levelsOf(plan, source), share).map((tile) => fillTileUrl(source.url, tile)),
  );
  return { queued: urls.length, urls: [...new Set(urls)].slice(0, plan.cap) };
}

export const planRasterPrefetch = (plan: RasterPlan, sources: TileSource[]) => planUrls(plan, sources, rasterLevels);

export const planVectorPrefetch = (plan: PrefetchPlan, sources: TileSource[]) => planUrls(plan, sources, vectorLevels);
