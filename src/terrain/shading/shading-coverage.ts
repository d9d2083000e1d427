/**
 * Knows whether the shadings tell all of the ground in view. Ground without elevation stays as clear as flat ground, and coarse
 * elevation cuts off ridges and gullies.
 */
import type { TileAddress } from '../../archives/tile-maths';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { currentMap, type MapView } from '../../map/map-view';

/** What a tile is made of; `missing` when the height of some of its ground is unknown. */
export type TileElevation = 'fine' | 'coarse' | 'missing';

/** What the user has to know of the ground in view. That it can be steeper than shown concerns the slope angle alone. */
export type CoverageNote = { about: 'missing' | 'steeper'; text: string };

export const finestShadingZoom = 12;
const mostTiles = 4096; // more than the map keeps
const pause = 400; // ms: a tile that comes at once leaves no flicker

const state = moduleState(() => ({
  /** The keys of the shadings on the map. */
  shown: [] as string[],
  /** By shading, zoom, column and row, the newest last. */
  tiles: new Map<string, TileElevation>(),
  onChange: () => {},
  following: null as { unsubscribe(): void } | null,
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
  note: null as CoverageNote | null,
}));

export const elevationOfZoom = (zoom: number): TileElevation => (zoom < finestShadingZoom ? 'coarse' : 'fine');

const nameOf = (shading: string, { z, x, y }: TileAddress): string => `${shading}/${z}/${x}/${y}`;

export function noteTileElevation(shading: string, tile: TileAddress, elevation: TileElevation): void {
  const { tiles } = state;
  const name = nameOf(shading, tile);
  tiles.delete(name);
  tiles.set(name, elevation);
  if (tiles.size > mostTiles) tiles.delete([...tiles.keys()][0]);
  reviewSoon();
}

/** Null when all ground in view is as it is shown. */
export const coverageNote = (): CoverageNote | null => state.note;

/** To be called with what is on the map whenever that changes. `onChange` hears when the note changes. */
export function followCoverage(shown: string[], onChange: () => void): void {
  Object.assign(state, { shown, onChange });
  if (shown.length > 0) {
    state.following ??= currentMap()?.on('move', reviewSoon) ?? null;
    reviewSoon();
    return;
  }
  state.following?.unsubscribe();
  clearTimeout(state.timer);
  Object.assign(state, { tiles: new Map(), following: null, timer: undefined, note: null });
}

function reviewSoon(): void {
  if (state.shown.length === 0) return;
  state.timer ??= setTimeout(() => {
    state.timer = undefined;
    const map = currentMap();
    const note = map && describeView(map);
    if (note?.text === state.note?.text) return;
    state.note = note;
    state.onChange();
  }, pause);
}

function describeView(map: MapView): CoverageNote | null {
  const tiles = map
    .coveringTiles({ tileSize: 256, minzoom: 0, maxzoom: finestShadingZoom, roundZoom: true })
    .map(({ canonical }) => canonical);
  const elevationsOf = (shading: string) => tiles.map((tile) => state.tiles.get(nameOf(shading, tile)) ?? 'missing');
  if (state.shown.some((shading) => elevationsOf(shading).includes('missing')))
    return { about: 'missing', text: translateText('Elevation is missing: blank ground can be steep') };
  if (!state.shown.includes('slopeAngle') || !elevationsOf('slopeAngle').includes('coarse')) return null;
  const text = tiles.some(({ z }) => z < finestShadingZoom)
    ? translateText('Zoom in: ground can be steeper than shown')
    : translateText('Coarse elevation: ground can be steeper than shown');
  return { about: 'steeper', text };
}
