/** Finds the elevation that a shading tile is made of: saved tiles, those of the public service, or a part of a coarser one. */
import type { TileAddress } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { anySignal } from '../../core/older-browsers';
import { coversTile, fetchElevationTile, openSavedElevation, type SavedElevation } from '../elevation/elevation-tiles';
import type { Ground } from './shade-pixels';

export type ElevationPicture = { picture: ArrayBuffer; ground: Ground };

/** Where a coarser saved tile can stand in, the service gets this long, and a rest after a failure. */
const patience = 4000; // ms
const restAfterFailure = 30_000; // ms

const state = moduleState(() => ({
  saved: null as SavedElevation | null,
  choosing: null as Promise<void> | null,
  serviceRestsUntil: 0,
}));

/** Once for all tiles that ask at the same time. */
async function chooseSaved(): Promise<SavedElevation | null> {
  state.choosing ??= openBest().finally(() => {
    state.choosing = null;
  });
  await state.choosing;
  return state.saved;
}

async function openBest(): Promise<void> {
  try {
    state.saved = await openSavedElevation(state.saved);
  } catch (error) {
    recordError(error, 'computed-dem-archive'); // what was open still serves
  }
}

/** Chooses the saved elevation for the view. False when there is none, and no network either. */
export const ensureComputedDem = async (): Promise<boolean> => Boolean(await chooseSaved()) || isOnline();

export function releaseElevation(): void {
  state.saved = null;
}

/** Since the last choice, the view may have moved on to another archive's area, or the user may have saved this one. */
async function savedFor(tile: TileAddress): Promise<SavedElevation | null> {
  if (state.saved && coversTile(state.saved, tile)) return state.saved;
  const best = await chooseSaved();
  return best && coversTile(best, tile) ? best : null;
}

/**
 * The best first; the next is for a picture that can't be read. `noteFailure` hears that the service could not be reached,
 * so that what follows is not the best there is.
 */
export async function* findElevation(
  tile: TileAddress,
  signal: AbortSignal,
  noteFailure: () => void,
): AsyncGenerator<ElevationPicture> {
  const saved = await savedFor(tile);
  const levels = Math.max(0, tile.z - (saved?.record.maxZoom ?? tile.z));
  const parent = { z: tile.z - levels, x: tile.x >> levels, y: tile.y >> levels };
  const part = { levels, column: tile.x - (parent.x << levels), row: tile.y - (parent.y << levels) };

  async function* readSaved(): AsyncGenerator<ElevationPicture> {
    const picture = await saved?.readTile(parent, signal);
    if (picture) yield { picture, ground: { ...parent, part } };
  }
  async function* readService(): AsyncGenerator<ElevationPicture> {
    const picture = await askService(tile, signal, levels > 0, noteFailure);
    if (picture) yield { picture, ground: { ...tile, part: { levels: 0, column: 0, row: 0 } } };
  }
  const sources = levels > 0 ? [readService, readSaved] : [readSaved, readService];
  for (const read of sources) yield* read();
}

/** Without a network too: tiles that were seen before are kept. */
async function askService(
  tile: TileAddress,
  signal: AbortSignal,
  hasStandIn: boolean,
  noteFailure: () => void,
): Promise<ArrayBuffer | null> {
  if (hasStandIn && Date.now() < state.serviceRestsUntil) {
    noteFailure();
    return null;
  }
  try {
    return await fetchElevationTile(tile, hasStandIn ? anySignal(signal, AbortSignal.timeout(patience)) : signal);
  } catch {
    signal.throwIfAborted();
    noteFailure();
    if (isOnline()) state.serviceRestsUntil = Date.now() + restAfterFailure;
    return null;
  }
}
