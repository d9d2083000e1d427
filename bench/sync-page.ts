/** A map full of items and tracks, of which one changes each second. */
import { cloudSyncClient } from '../src/account/cloud-sync/start-cloud-sync';
import { completeSignIn } from '../src/account/session/session';
import { currentMap } from '../src/map/map-view';
import { addMapObjects, changeItems } from '../src/objects/store/local-changes';
import { mapObjects } from '../src/objects/store/object-store';
import { persistMapItems } from '../src/objects/store/persistence';
import type { ItemsBench } from './items-page';

/**
 * One counted frame is one `render` event of the map.
 */
const framesBetweenChanges = 30; // a second of the camera's clock

/**
 * A wavy line of 5,000 points from longitude 6 to almost 8.5. The index moves it north by 0.02°,
 * so track 49 swings around latitude 46.98.
 */
const track = (index: number) => ({
  type: 'track',
  name: `Track ${index}`,
  latlngs: Array.from({ length: 5000 }, (_, point) => ({
    lat: 46 + index / 50 + Math.sin(point / 300) / 10,
    lng: 6 + point / 2000,
  })),
});

const bench = {
  // Needs `quarlBench` on the global object already. It resolves only once the objects are
  // persisted, so a page started afterwards can find them.
  async fill(): Promise<void> {
    await (globalThis as unknown as { quarlBench: ItemsBench }).quarlBench.fill();
    addMapObjects(Array.from({ length: 50 }, (_, index) => track(index)));
    await persistMapItems();
  },
  signIn: (sessionToken: string) => completeSignIn({ sessionToken, user: { email: 'ann@example.org' } }),
  isSynced: (): boolean => cloudSyncClient()?.status === 'ok',
  changeItems(): void {
    let frames = 0;
    currentMap()?.on('render', () => {
      // `frames` is clock and index at once: frames 30, 60 and 90 change the objects at 30, 60 and
      // 90, a different one each time.
      if (++frames % framesBetweenChanges > 0) return;
      changeItems([mapObjects()[frames]], { desc: `Seen after ${frames} frames` });
    });
  },
};

Object.assign(globalThis, { syncBench: bench });
