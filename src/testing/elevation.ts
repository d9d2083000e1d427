/** Invented ground for tests: as elevation tiles, as a saved archive, and as the public services that tell it. */
import { vi } from 'vitest';
import type { ArchiveBounds, ArchiveRecord } from '../archives/archive-record';
import { planTiles, type TileAddress } from '../archives/tile-maths';
import { makeRandomId } from '../core/random-id';
import { saveAreaArchive } from '../offline/downloads/area-archive';

/** In metres. Not a number where nothing is known. */
export type Ground = (lat: number, lng: number) => number;

/** A PNG picture in the Terrarium encoding. */
export async function drawElevationTile(ground: Ground, { z, x, y }: TileAddress, size = 64): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(size, size);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const picture = context.createImageData(size, size);
  for (let row = 0; row < size; row++) {
    const lat = (Math.atan(Math.sinh(Math.PI * (1 - (2 * (y + (row + 0.5) / size)) / 2 ** z))) * 180) / Math.PI;
    for (let column = 0; column < size; column++) {
      const height = ground(lat, ((x + (column + 0.5) / size) / 2 ** z) * 360 - 180);
      const code = Number.isNaN(height) ? 0 : Math.round((height + 32768) * 256);
      picture.data.set([code >> 16, (code >> 8) & 255, code & 255, 255], 4 * (row * size + column));
    }
  }
  context.putImageData(picture, 0, 0);
  return (await canvas.convertToBlob()).arrayBuffer();
}

/** Saves the ground of an area at one zoom. */
export async function saveElevation(
  ground: Ground,
  { zoom = 10, size, ...bounds }: ArchiveBounds & { zoom?: number; size?: number },
): Promise<ArchiveRecord> {
  const plan = planTiles({ ...bounds, minZoom: zoom, maxZoom: zoom, urlTemplate: '' });
  async function* tileSource() {
    for (const tile of plan) yield { ...tile, data: new Uint8Array(await drawElevationTile(ground, tile, size)) };
  }
  const tiles = { minZoom: zoom, maxZoom: zoom, tileType: 2, tileCompression: 1 };
  const area = { id: makeRandomId(), name: 'Ground', bounds, ...tiles, attribution: '', kind: 'dem' as const };
  return saveAreaArchive(area, plan.length, tileSource(), () => {});
}

/**
 * Answers in place of the network, with `answer` or as a service that fails where that gives nothing. Returns the
 * addresses that were asked.
 */
export function answerRequests(answer: (url: URL, signal: AbortSignal) => unknown): URL[] {
  const requested: URL[] = [];
  const { fetch: load } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    const url = new URL(input instanceof Request ? input.url : String(input), globalThis.location?.href);
    // What the map draws: its pictures and letters
    if (url.protocol === 'data:' || url.pathname.startsWith('/fonts/')) return load(input, options);
    requested.push(url);
    const content = await answer(url, options?.signal as AbortSignal);
    if (content === undefined) return new Response('<html>', { status: 503 });
    if (content instanceof Response) return content;
    return content instanceof ArrayBuffer ? new Response(content) : Response.json(content);
  });
  return requested;
}

/** The tile in the address of an elevation tile; null for other addresses. */
export function elevationTileOf({ pathname }: URL): TileAddress | null {
  const [, z, x, y] = pathname.match(/\/(\d+)\/(\d+)\/(\d+)\.webp$/) ?? [];
  return z ? { z: Number(z), x: Number(x), y: Number(y) } : null;
}
