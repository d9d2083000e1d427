/**
 * Loads the tiles around the view as well, so that panning shows no blank edge: the renderer chooses its tiles for a
 * larger screen than it draws. It would also draw them all, which is kept to those near the view. While the map moves, a
 * choice lasts for some frames, as it covers more than the view. Reaches into the renderer, like `renderer-internals`.
 */
import type { LngLat } from 'maplibre-gl';
import type { TileAddress } from '../../archives/tile-maths';
import { getDeviceProfile } from '../../core/device-profile';
import { moduleState } from '../../core/module-state';
import { currentMap, type MapView } from '../map-view';
import { mapDiagnostics } from './map-diagnostics';
import { attemptThreeTimes } from './renderer-internals';

/** The part of the view that is added on each side, and the least that is added, in pixels. */
export type HaloTier = { frac: number; minPx: number };

export type HaloState = HaloTier & { padX: number; padY: number; applied: boolean };

export const haloTiers = {
  full: { frac: 0.45, minPx: 320 },
  constrained: { frac: 0.35, minPx: 256 },
  severe: { frac: 0.2, minPx: 0 },
} satisfies Record<string, HaloTier>;

const tierLifetime = 2000; // ms
const choiceLifetime = 150; // ms, after which tiles that have arrived replace those that stood in for them

/** How far tiles beside the view reach into it, in pixels: with labels, and with the circles of items. */
const labelReach = 64;
const circleReach = 16;

type Size = { width: number; height: number };
/** Without a matrix, the map is drawn as a globe. The matrix takes places on the flat world, from 0 to 1, to the screen. */
type Camera = Size & { mercatorMatrix?: ArrayLike<number> };
type TileId = { wrap: number; canonical: TileAddress };
type TileManager = { getSource?(): { type: string }; getVisibleCoordinates?(isSymbolLayer?: boolean): TileId[] };
type Style = {
  tileManagers: Record<string, TileManager>;
  _updateSources?(camera: Camera, ...rest: unknown[]): void;
};
type Internals = {
  style?: Style;
  _sourcesDirty?: boolean;
  _camera: { renderedState: object; _projectState(state: object): Camera };
};

const state = moduleState(() => ({
  override: null as HaloTier | null,
  tier: null as HaloTier | null,
  tierReadAt: 0,
  wrapped: new WeakSet<Style>(),
}));

export function computeHaloPad(view: {
  width: number;
  height: number;
  zoom?: number;
  /** In degrees. A tilted map already reaches far up. */
  pitch?: number;
  frac?: number;
  minPx?: number;
  maxPx?: number;
  minZoom?: number;
  pitchFadeDeg?: number;
}): { x: number; y: number } {
  const { width, height, zoom = 0, pitch = 0, frac = 0, minPx = 0 } = view;
  const { maxPx = 960, minZoom = 3, pitchFadeDeg = 55 } = view;
  if (!(frac > 0 && width > 0 && height > 0 && zoom >= minZoom)) return { x: 0, y: 0 };
  const least = Math.max(0, minPx);
  const fade = pitchFadeDeg > 0 ? Math.max(0, 1 - Math.max(0, pitch) / pitchFadeDeg) : 1;
  return {
    x: Math.round(Math.min(Math.max(width * frac, least), maxPx)),
    y: Math.round(Math.min(Math.max(height * frac, least) * fade, maxPx)),
  };
}

/** Whether the ground of a tile lies on the screen or close beside it. */
export function isNearView(
  { width, height, mercatorMatrix: matrix }: Camera,
  { wrap, canonical }: TileId,
  reach: number,
): boolean {
  if (!matrix) return true;
  const { z, x, y } = canonical;
  const corners = [0, 1, 2, 3].map((corner) => {
    const east = (x + (corner & 1)) / 2 ** z + wrap;
    const south = (y + (corner >> 1)) / 2 ** z;
    const project = (row: number) => matrix[row] * east + matrix[row + 4] * south + matrix[row + 12];
    return { x: project(0), y: project(1), edge: project(3) };
  });
  const reachX = 1 + (2 * reach) / width;
  const reachY = 1 + (2 * reach) / height;

  /** On a turned map, a tile can be beside the view without being beyond an edge of it. */
  const isBesideView = (): boolean => {
    const [a, b, , tilt, c, d, , otherTilt] = Array.from(matrix);
    if (tilt !== 0 || otherTilt !== 0) return false;
    const area = a * d - b * c;
    const edge = { x: Math.abs((reachX * matrix[15]) / area), y: Math.abs((reachY * matrix[15]) / area) };
    const centre = { x: (c * matrix[13] - d * matrix[12]) / area, y: (b * matrix[12] - a * matrix[13]) / area };
    const half = 0.5 / 2 ** z;
    return (
      Math.abs((x + 0.5) / 2 ** z + wrap - centre.x) > half + Math.abs(d) * edge.x + Math.abs(c) * edge.y ||
      Math.abs((y + 0.5) / 2 ** z - centre.y) > half + Math.abs(b) * edge.x + Math.abs(a) * edge.y
    );
  };
  // A tile is out of view when all of it lies beyond one edge, or all of the view beyond one of the tile's.
  return !(
    isBesideView() ||
    corners.every(({ x, edge }) => x > edge * reachX) ||
    corners.every(({ x, edge }) => x < -edge * reachX) ||
    corners.every(({ y, edge }) => y > edge * reachY) ||
    corners.every(({ y, edge }) => y < -edge * reachY)
  );
}

/** The view that tiles were last chosen for, and how far they reach beyond it. */
type Choice = {
  at: number;
  center: LngLat;
  zoom: number;
  bearing: number;
  pitch: number;
  pad: { x: number; y: number };
};

/** Whether the view has used up less than half of the tiles around it since they were chosen. */
function isStillCovered(map: MapView, { width, height, mercatorMatrix }: Camera, choice: Choice): boolean {
  if (!mercatorMatrix || map.getTerrain() || performance.now() - choice.at > choiceLifetime) return false;
  if (map.getPitch() !== choice.pitch) return false;
  const [was, is] = [choice.center, map.getCenter()].map((center) => map.project(center)); // far apart at the date line
  const growth = (2 ** Math.abs(map.getZoom() - choice.zoom) - 1) / 2;
  // No corner comes closer to an edge than this by turning.
  const turn = Math.abs(Math.sin(((map.getBearing() - choice.bearing) * Math.PI) / 360)) * Math.hypot(width, height);
  return (
    Math.abs(is.x - was.x) + width * growth + turn < choice.pad.x / 2 &&
    Math.abs(is.y - was.y) + height * growth + turn < choice.pad.y / 2
  );
}

/** Returns what ends it. */
export function installTileHalo(
  map: MapView | null,
  { getTier, onState }: { getTier?: () => HaloTier; onState?: (state: HaloState) => void },
): () => void {
  if (!map || !getTier) return () => {};
  const internals = map as unknown as Internals;
  let isInstalled = true;
  let isFirstViewDrawn = false; // its own tiles come first
  let drawnView: Camera | null = null;
  let hasMoved = false; // since the last frame
  let choice: Choice | null = null;
  let told = '';

  const enlarge = (camera: Camera): Camera => {
    choice = null;
    if (!isInstalled || !isFirstViewDrawn) return camera;
    const { frac, minPx } = readTier(getTier);
    const { width, height } = camera;
    const pad = computeHaloPad({ width, height, zoom: map.getZoom(), pitch: map.getPitch(), frac, minPx });
    const numbers = [pad.x, pad.y, frac, minPx].join();
    if (numbers !== told) {
      told = numbers;
      onState?.({ padX: pad.x, padY: pad.y, frac, minPx, applied: pad.x > 0 || pad.y > 0 });
    }
    if (pad.x === 0 && pad.y === 0) return camera;
    try {
      const size = { width: width + 2 * pad.x, height: height + 2 * pad.y };
      const enlarged = internals._camera._projectState({ ...internals._camera.renderedState, ...size });
      const [center, zoom, bearing, pitch] = [map.getCenter(), map.getZoom(), map.getBearing(), map.getPitch()];
      choice = { at: performance.now(), center, zoom, bearing, pitch, pad };
      return enlarged;
    } catch {
      return camera;
    }
  };

  const wrapStyle = (): boolean => {
    const { style } = internals;
    if (!style || state.wrapped.has(style)) return Boolean(style);
    const updateSources = style._updateSources;
    if (typeof updateSources !== 'function') return false;
    style._updateSources = (camera, ...rest) => {
      drawnView = isInstalled ? camera : null;
      const isMoving = hasMoved;
      hasMoved = false;
      if (choice && isMoving && isStillCovered(map, camera, choice)) {
        internals._sourcesDirty = true; // asks again with the next frame
        return;
      }
      Object.values(style.tileManagers).forEach(drawNearTilesOnly);
      updateSources.call(style, enlarge(camera), ...rest);
    };
    state.wrapped.add(style);
    choice = null;
    return true;
  };

  const drawNearTilesOnly = (manager: TileManager): void => {
    const listTiles = manager.getVisibleCoordinates;
    if (!listTiles || Object.hasOwn(manager, 'getVisibleCoordinates')) return;
    manager.getVisibleCoordinates = (isSymbolLayer) => {
      const tiles = listTiles.call(manager, isSymbolLayer);
      const view = drawnView;
      if (!view || map.getTerrain()) return tiles; // mountains show from further away
      const reach = isSymbolLayer ? labelReach : manager.getSource?.().type === 'geojson' ? circleReach : 0;
      return tiles.filter((tile) => isNearView(view, tile, reach));
    };
  };

  map.once('idle', () => {
    isFirstViewDrawn = true;
  });
  attemptThreeTimes(map, wrapStyle, (step) => {
    if (step !== 'gave-up') return;
    console.error(
      '[map] wrapping the style’s source update failed. Off-screen tile read-ahead is OFF, so panning will show blank tiles again.',
    );
  });
  const noteMove = (): void => {
    hasMoved = true;
  };
  map.on('move', noteMove);
  map.on('styledata', wrapStyle); // each basemap and view mode brings a new style
  return () => {
    isInstalled = false;
    map.off('move', noteMove);
    map.off('styledata', wrapStyle);
  };
}

function readTier(getTier: () => HaloTier): HaloTier {
  try {
    return getTier();
  } catch {
    return { frac: 0, minPx: 0 };
  }
}

export function getHaloTier(): HaloTier {
  if (state.override) return state.override;
  if (!state.tier || Date.now() - state.tierReadAt > tierLifetime) {
    const { severe, constrained } = getDeviceProfile();
    state.tier = haloTiers[severe ? 'severe' : constrained ? 'constrained' : 'full'];
    state.tierReadAt = Date.now();
  }
  return state.tier;
}

export const installAppTileHalo = (): (() => void) =>
  installTileHalo(currentMap(), {
    getTier: getHaloTier,
    onState: (halo) => void Object.assign(mapDiagnostics.tileHalo, halo),
  });

/** For support, in the console: tries another halo until it is called without a number. */
export function quarlTileHalo(frac?: unknown, minPx?: unknown): { override: HaloTier | null; effective: HaloTier } {
  state.override = null;
  state.tier = null;
  if (typeof frac === 'number' && frac >= 0) {
    state.override = { frac, minPx: typeof minPx === 'number' ? minPx : getHaloTier().minPx };
  }
  const map = currentMap();
  map?.triggerRepaint();
  map?.jumpTo({ center: map.getCenter() });
  return { override: state.override, effective: getHaloTier() };
}
