/** A tile service for tests in place of the network. Its address is `https://tiles.invalid/{z}/{x}/{y}`. */
import { vi } from 'vitest';
import { BESIDE_WORKER } from '../core/tile-caches';

export const tileTemplate = 'https://tiles.invalid/{z}/{x}/{y}';

/** The content of each tile is its own address. `answer` replaces the answer of single tiles. */
export function serveTiles(
  answer?: (tile: string, signal: AbortSignal) => Response | undefined | Promise<Response | undefined>,
) {
  const requested: string[] = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    const tile = String(input).replace('https://tiles.invalid/', '').replace(BESIDE_WORKER, '');
    requested.push(tile);
    return (await answer?.(tile, options?.signal as AbortSignal)) ?? new Response(tile);
  });
  return requested;
}
