/**
 * Knows whether the slopes in view are shown as steep as they are. Ground without elevation stays as clear as flat ground, and
 * coarse elevation cuts off ridges and gullies.
 */
import type { TileAddress } from '../../archives/tile-maths';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { currentMap, type MapView } from '../../map/map-view';

/** What a tile is made of; `missing` when the height of some of its ground is unknown. */
export type TileElevation = 'fine' | 'coarse' | 'missing';

export const finestSlopeZoom = 12;
const mostTiles = 4096; // more than the map keeps
const pause = 400; // ms: a tile that comes at once leaves no flicker

const state = moduleState(() => ({
  /** By zoom, column and row, the newest last. */
  tiles: new Map<string, TileElevation>(),
  onChange: null as (() => void) | null,
  following: null as { unsubscribe(): void } | null,
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
  note: null as string | null,
}));

export const elevationOfZoom = (zoom: number): TileElevation => (zoom < finestSlopeZoom ? 'coarse' : 'fine');

const nameOf = ({ z, x, y }: TileAddress): string => `${z}/${x}/${y}`;

export function noteTileElevation(tile: TileAddress, elevation: TileElevation): void {
  const { tiles } = state;
  tiles.delete(nameOf(tile));
  tiles.set(nameOf(tile), elevation);
  if (tiles.size > mostTiles) tiles.delete([...tiles.keys()][0]);
  reviewSoon();
}

/** What the user has to know of the slopes in view; null when all of them are as they are shown. */
export const slopeCoverageNote = (): string | null => state.note;

/** `onChange` is called whenever the note changes, until `forgetSlopeCoverage`. */
export function followSlopeCoverage(onChange: () => void): void {
  state.onChange = onChange;
  state.following ??= currentMap()?.on('move', reviewSoon) ?? null;
  reviewSoon();
}

export function forgetSlopeCoverage(): void {
  state.following?.unsubscribe();
  clearTimeout(state.timer);
  Object.assign(state, { tiles: new Map(), onChange: null, following: null, timer: undefined, note: null });
}

function reviewSoon(): void {
  if (!state.onChange) return;
  state.timer ??= setTimeout(() => {
    state.timer = undefined;
    const map = currentMap();
    const note = map && describeView(map);
    if (note === state.note) return;
    state.note = note;
    state.onChange?.();
  }, pause);
}

function describeView(map: MapView): string | null {
  const tiles = map
    .coveringTiles({ tileSize: 256, minzoom: 0, maxzoom: finestSlopeZoom, roundZoom: true })
    .map(({ canonical }) => canonical);
  const found = tiles.map((tile) => state.tiles.get(nameOf(tile)) ?? 'missing');
  if (found.includes('missing')) return translateText('Elevation is missing: blank ground can be steep');
  if (!found.includes('coarse')) return null;
  return tiles.some(({ z }) => z < finestSlopeZoom)
    ? translateText('Zoom in: ground can be steeper than shown')
    : translateText('Coarse elevation: ground can be steeper than shown');
}
