/** Fetching in the background, which gives way to the map: what the user looks at comes first. */
import { isOnline } from '../../core/network';
import { yieldToIdle } from '../../core/timing';
import { currentMap } from '../../map/map-view';
import { isViewMoving } from './view-movement';

const mapPatience = 4000; // ms

/** Pages without a secure connection have no response caches. */
export const canFetchAhead = (): boolean => isOnline() && !document.hidden && Boolean(globalThis.caches);

/** Settles when the map stands still with all its tiles, or when it takes too long. */
export function waitForMapIdle(ms = mapPatience): Promise<void> {
  const map = currentMap();
  if (!map || (!map.isMoving() && !isViewMoving() && map.areTilesLoaded())) return Promise.resolve();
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
 * Runs the work on each item, a batch at a time. Before every batch the map gets its turn, and `mayGoOn` is asked. A
 * batch in which all fails is the last: the host can't be reached. `isComplete` is false when the work was stopped.
 */
export async function workInBatches<Item>(
  items: readonly Item[],
  { size, restEvery, mayGoOn }: { size: number; restEvery: number; mayGoOn: () => boolean },
  work: (item: Item) => Promise<unknown>,
): Promise<{ isComplete: boolean; failures: number }> {
  let failures = 0;
  for (let start = 0; start < items.length; start += size) {
    if ((start / size) % restEvery === 0) await yieldToIdle();
    await waitForMapIdle();
    if (!mayGoOn()) return { isComplete: false, failures };
    const results = await Promise.allSettled(items.slice(start, start + size).map(work));
    const failed = results.filter(({ status }) => status === 'rejected').length;
    failures += failed;
    if (failed === results.length) return { isComplete: false, failures };
  }
  return { isComplete: true, failures };
}
