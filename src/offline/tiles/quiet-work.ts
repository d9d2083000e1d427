/** Fetching in the background, which gives way to the map: what the user looks at comes first. */
import { isOnline } from '../../core/network';
import { yieldToIdle } from '../../core/timing';
import { currentMap } from '../../map/map-view';

const mapPatience = 4000; // ms

/** Pages without a secure connection have no response caches. */
export const canFetchAhead = (): boolean => isOnline() && !document.hidden && Boolean(globalThis.caches);

/** Settles when the map stands still with all its tiles, or when it takes too long. */
export function waitForMapIdle(ms = mapPatience): Promise<void> {
  const map = currentMap();
  if (!map || (!map.isMoving() && map.areTilesLoaded())) return Promise.resolve();
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      map.off('idle', finish);
      resolve();
    };
    const timer = setTimeout(finish, ms);
    map.on('idle', finish);
  });
}

/**
 * Runs the work on each item, a batch at a time. Before every batch the map gets its turn, and `mayGoOn` is asked. False
 * when it stopped the work.
 */
export async function workInBatches<Item>(
  items: readonly Item[],
  { size, restEvery, mayGoOn }: { size: number; restEvery: number; mayGoOn: () => boolean },
  work: (item: Item) => Promise<unknown>,
): Promise<boolean> {
  for (let start = 0; start < items.length; start += size) {
    if ((start / size) % restEvery === 0) await yieldToIdle();
    await waitForMapIdle();
    if (!mayGoOn()) return false;
    await Promise.all(items.slice(start, start + size).map(work));
  }
  return true;
}
