/**
 * Raster tiles for sheets. A sheet needs finer tiles than the screen has shown; where one can't be had, the part of a coarser
 * one stands in for it, so that a map which is on the screen without a network is on paper too.
 */
import { addProtocol } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { anySignal } from '../../core/older-browsers';

const scheme = 'quarlprint';
const tileSize = 256;
const mostLevelsUp = 8;
/** How long the tiles of a picture may take together before coarser ones must do, which are often on the device. In ms. */
const usualPatience = 10_000;
const patienceAfterwards = 1000;

/** `templates` are the addresses of one tile on several hosts. */
export type PrintTiles = { templates: readonly string[]; isTms?: boolean };

const state = moduleState(() => ({
  isRegistered: false,
  /** By the id in the addresses that the renderer asks for: t1, t2 and so on. */
  sources: new Map<string, PrintTiles>(),
  blankTile: undefined as Promise<ArrayBuffer> | undefined,
  patientUntil: 0,
  isHurried: false,
}));

/** To be called when a picture is begun. */
export function awaitPrintTiles(patience = usualPatience): void {
  state.patientUntil = performance.now() + patience;
  state.isHurried = false;
}

/** While the page is hidden, the renderer doesn't even ask for its tiles. */
export function renewPatience(): void {
  state.patientUntil = performance.now() + usualPatience;
}

/** Whether the network was too slow for some tiles of the picture. */
export const hasGivenUpTiles = (): boolean => state.isHurried;

/** What has come too late isn't missing: with more time or another network, it will be on the sheet. */
export const lateTilesNote = (): string =>
  translateText('The map was still loading when the sheet was made: parts of it may be missing or coarse.');

export const isWebTemplate = (template: string): boolean =>
  /^https?:/.test(template) && ['{z}', '{x}', '{y}'].every((part) => template.includes(part));

/** The address with which the renderer of a sheet asks for these tiles. */
export function printTileAddress(tiles: PrintTiles): string {
  if (!state.isRegistered) {
    state.isRegistered = true;
    addProtocol(scheme, async ({ url }, { signal }) => ({ data: await answerRequest(url, signal) }));
  }
  const key = JSON.stringify(tiles);
  const known = [...state.sources].find(([, source]) => JSON.stringify(source) === key)?.[0];
  const id = known ?? `t${state.sources.size + 1}`;
  state.sources.set(id, tiles);
  return `${scheme}://${id}/{z}/{x}/{y}`;
}

function answerRequest(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const [id, ...place] = url.replace(`${scheme}://`, '').split('/');
  const tiles = state.sources.get(id);
  if (!tiles) throw new Error('Unknown print tile source');
  const [z, x, y] = place.map(Number);
  return fetchPrintTile(tiles, z, x, y, signal);
}

/** The tile, else the part of a coarser one, else a blank tile. */
export async function fetchPrintTile(
  tiles: PrintTiles,
  z: number,
  x: number,
  y: number,
  signal?: AbortSignal,
): Promise<ArrayBuffer> {
  const tile = await fetchTile(tiles, z, x, y, signal);
  if (tile) return tile.arrayBuffer();
  for (let up = 1; up <= Math.min(mostLevelsUp, z); up++) {
    const ancestor = await fetchTile(tiles, z - up, x >> up, y >> up, signal);
    if (ancestor) return cutOut(ancestor, up, x, y);
  }
  state.blankTile ??= draw(() => {});
  return state.blankTile;
}

async function fetchTile(
  { templates, isTms }: PrintTiles,
  z: number,
  x: number,
  y: number,
  signal?: AbortSignal,
): Promise<Blob | null> {
  const row = isTms ? 2 ** z - 1 - y : y;
  const address = templates[(x + y) % templates.length]
    .replaceAll('{z}', String(z))
    .replaceAll('{x}', String(x))
    .replaceAll('{y}', String(row));
  const limit = AbortSignal.timeout(Math.max(patienceAfterwards, state.patientUntil - performance.now()));
  try {
    const response = await fetch(address, {
      mode: 'cors',
      credentials: 'omit',
      signal: anySignal(signal, limit),
    });
    const tile = response.ok ? await response.blob() : null;
    return tile?.size ? tile : null;
  } catch (error) {
    if (signal?.aborted) throw error;
    state.isHurried ||= limit.aborted;
    return null;
  }
}

async function cutOut(ancestor: Blob, up: number, x: number, y: number): Promise<ArrayBuffer> {
  const image = await decodeTile(ancestor);
  const [width, height] = [image.width / 2 ** up, image.height / 2 ** up];
  const [column, row] = [x % 2 ** up, y % 2 ** up];
  try {
    return await draw((pen) =>
      pen.drawImage(image, column * width, row * height, width, height, 0, 0, tileSize, tileSize),
    );
  } finally {
    image.close();
  }
}

export async function decodeTile(tile: Blob): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(tile);
  } catch (cause) {
    throw new Error('Tile decode failed', { cause });
  }
}

async function draw(paint: (pen: OffscreenCanvasRenderingContext2D) => void): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(tileSize, tileSize);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('Tile decode failed');
  pen.imageSmoothingQuality = 'high';
  paint(pen);
  return (await canvas.convertToBlob()).arrayBuffer();
}
