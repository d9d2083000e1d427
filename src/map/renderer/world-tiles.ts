/**
 * The tiles of the world map, fetched within the renderer's worker. Where the tile service can't be reached, the map
 * shows what this device has: tiles seen before, and the coarse world map that comes with the app.
 */
import type { PMTiles } from 'pmtiles';
import { fetchData } from '../../core/fetch-data';
import { findSeenTile } from '../../core/find-in-cache';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { tileTag, worldFileMaxZoom, worldFileTag, worldTileScheme } from './world-tile-source';

const worldFile = '/data/world.pmtiles';
const answerLimit = 5000; // ms until the service begins to answer
const transferLimit = 60_000;
const firstProbeDelay = 5000; // ms; doubles up to the longest
const longestProbeDelay = 60_000;
const unreachable = [502, 503, 504]; // 503 is also the service worker's answer without a network

const state = moduleState(() => ({
  world: null as Promise<PMTiles> | null,
  /** The last tile that neither the service nor a cache delivered; empty while the service can be reached. */
  missing: '',
}));

/** The renderer takes the status 404 as "ask for the tile's parent, and stretch it". */
const tileError = (status: number): Error => Object.assign(new Error(`map tile: status ${status}`), { status });

/** `onServiceReturn` runs when the tiles that stood in can be replaced. */
export async function fetchWorldTile(
  url: string,
  signal: AbortSignal,
  onServiceReturn: () => void,
): Promise<{ data: ArrayBuffer; etag: string }> {
  const [address, serviceUrl] = url.slice(`${worldTileScheme}://`.length).split('|');
  const [z, x, y] = address.split('/').map(Number);
  if (serviceUrl) {
    const tile = await fetchServiceTile(serviceUrl, signal);
    if (tile) return { data: tile, etag: tileTag(z) };
    probeService(serviceUrl, onServiceReturn);
  }
  if (z > worldFileMaxZoom) throw tileError(404);
  state.world ??= openWorldFile();
  const tile = await (await state.world).getZxy(z, x, y);
  return { data: tile?.data ?? new ArrayBuffer(0), etag: worldFileTag };
}

/** Null when neither the service nor the service worker's cache has an answer. */
async function fetchServiceTile(url: string, signal: AbortSignal): Promise<ArrayBuffer | null> {
  if (isOnline() && !state.missing) return requestTile(url, signal);
  const seen = await findSeenTile(url);
  if (seen) return seen.arrayBuffer();
  if (state.missing) state.missing = url;
  return null;
}

/** Null when the service can't be reached. Any other failure is the tile's own. */
async function requestTile(url: string, signal?: AbortSignal): Promise<ArrayBuffer | null> {
  const response = await askService(url, signal);
  if (!response || unreachable.includes(response.status)) return null;
  if (response.status === 404) return new ArrayBuffer(0); // Nothing is there to draw.
  if (!response.ok) throw tileError(response.status);
  return response.arrayBuffer();
}

async function askService(url: string, signal?: AbortSignal): Promise<Response | null> {
  const request = new AbortController();
  const abort = (): void => request.abort();
  signal?.addEventListener('abort', abort);
  const limit = setTimeout(abort, answerLimit);
  try {
    const response = await fetchData(url, { signal: request.signal });
    setTimeout(abort, transferLimit);
    return response;
  } catch (error) {
    if (signal?.aborted) throw error;
    return null;
  } finally {
    clearTimeout(limit);
  }
}

/** Until the service answers again, only this asks it: no tile waits for a time limit of its own. */
function probeService(missing: string, onReturn: () => void): void {
  if (state.missing) return;
  state.missing = missing;
  let delay = firstProbeDelay;
  let timer = setTimeout(probe, delay);
  addEventListener('online', probe);

  async function probe(): Promise<void> {
    clearTimeout(timer);
    const answer = isOnline() && (await requestTile(state.missing).catch(() => true));
    if (answer) {
      state.missing = '';
      removeEventListener('online', probe);
      onReturn();
    } else {
      delay = Math.min(delay * 2, longestProbeDelay);
      timer = setTimeout(probe, delay);
    }
  }
}

/** Whole, since the service worker's copy can't be read in parts. */
async function openWorldFile(): Promise<PMTiles> {
  try {
    const [{ PMTiles }, response] = await Promise.all([import('pmtiles'), fetch(worldFile)]);
    if (!response.ok) throw new Error(`${worldFile}: ${response.status}`);
    const file = await response.arrayBuffer();
    return new PMTiles({
      getKey: () => worldFile,
      getBytes: async (offset, length) => ({ data: file.slice(offset, offset + length) }),
    });
  } catch (error) {
    state.world = null; // The next tile tries again.
    throw error;
  }
}
