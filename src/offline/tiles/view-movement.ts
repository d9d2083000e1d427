/** Where the map is going, and whether it has left the place whose surroundings were fetched last. */

import { latToTileY, lonToTileX } from '../../archives/tile-maths';
import { moduleState } from '../../core/module-state';
import * as hooks from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { rasterZoomOffset } from '../../map/renderer/raster-tile-size';

type TilePlace = { z: number; x: number; y: number };

const leadTime = 700; // ms: how far ahead the map's movement is thought on
const sampleAge = 600;
const moveAge = 200;
const shortestSpan = 80;
const maxSamples = 10;
const maxLead = 10; // tiles

const state = moduleState(() => ({
  samples: [] as (TilePlace & { t: number })[],
  anchor: null as TilePlace | null,
}));

export const currentZoomLevel = (): number => Math.max(0, Math.round(currentMap()?.getZoom() ?? 0));

function centreTile(map: MapView): TilePlace {
  const z = currentZoomLevel() + rasterZoomOffset();
  const { lat, lng } = map.getCenter();
  return { z, x: lonToTileX(lng, z), y: latToTileY(lat, z) };
}

/** Runs on every movement of the map. */
export function samplePanVelocity(): void {
  const map = currentMap();
  if (!map) return;
  const t = performance.now();
  state.samples = [...state.samples.filter((sample) => t - sample.t <= sampleAge), { ...centreTile(map), t }].slice(
    -maxSamples,
  );
}

/** Also while it follows the user, which the renderer takes for many moves of no duration. */
export const isViewMoving = (): boolean => performance.now() - (state.samples.at(-1)?.t ?? -moveAge) < moveAge;

/** The tiles by which the view will soon have moved. */
export function panVelocityLead(): { x: number; y: number } {
  const [first, last] = [state.samples[0], state.samples.at(-1)];
  if (!first || !last || first.z !== last.z || last.t - first.t < shortestSpan) return { x: 0, y: 0 };
  const lead = (from: number, to: number) =>
    Math.min(maxLead, Math.max(-maxLead, Math.round(((to - from) / (last.t - first.t)) * leadTime)));
  return { x: lead(first.x, last.x), y: lead(first.y, last.y) };
}

export function setPrefetchAnchor(): void {
  const map = currentMap();
  state.anchor = map && centreTile(map);
}

export function clearPrefetchAnchor(): void {
  state.anchor = null;
}

/** By a tile or more. */
export function viewMovedSinceAnchor(): boolean {
  const map = currentMap();
  const { anchor } = state;
  if (!map || !anchor) return true;
  const { z, x, y } = centreTile(map);
  return z !== anchor.z || x !== anchor.x || y !== anchor.y;
}

hooks.samplePanVelocity.connect(samplePanVelocity);
