/** "Clear all data": removes what the user made and what was cached, but not the offline maps and the sign-in. */

import { translateText } from '../core/i18n/translation';
import { kvStore, partingStore } from '../core/storage/key-value-store';
import { removeCopies } from '../core/storage/second-copy/copy-files';
import { APP_CACHE_PREFIX } from '../core/tile-caches';
import { qAlert, qConfirm } from '../ui/dialogs';
import { clearAlone, isKeptRecord, isKeptText, reloadPage } from './cleared-data';

async function clearRecords(): Promise<void> {
  const removals = await Promise.allSettled([
    partingStore.clear(),
    // Together: what a killed page leaves of the map items is whole or nothing.
    kvStore.runStep(async (step) => {
      const keys = await step.keys();
      await Promise.all(keys.filter((key) => !isKeptRecord(key)).map(step.remove));
    }, 'lasting'),
  ]);
  await removeCopies('quarlith-data');
  const failure = removals.find((removal) => removal.status === 'rejected');
  if (failure) throw failure.reason;
}

/** The app's own files stay: without them, it doesn't start before there is a network that reaches its server. */
async function emptyCache(name: string): Promise<void> {
  if (!name.startsWith(APP_CACHE_PREFIX)) {
    await caches.delete(name);
    return;
  }
  const cache = await caches.open(name);
  const others = (await cache.keys()).filter(({ url }) => new URL(url).origin !== location.origin);
  await Promise.all(others.map((request) => cache.delete(request, { ignoreVary: true })));
}

async function clearCaches(): Promise<void> {
  // Insecure pages have no response caches.
  const names = globalThis.caches ? await caches.keys() : [];
  const removals = await Promise.allSettled(names.map(emptyCache));
  const [{ clearTileUseIndex }, { clearWorldWarmRecord }] = await Promise.all([
    import('../offline/tiles/tile-use-index'),
    import('../offline/tiles/world-warm-up'),
  ]);
  await clearTileUseIndex();
  clearWorldWarmRecord();
  const failure = removals.find((removal) => removal.status === 'rejected');
  if (failure) throw failure.reason;
}

async function clearExports(): Promise<void> {
  await (await import('../core/exports-folder')).deleteAllExports();
}

function clearTexts(): void {
  for (const key of Object.keys(localStorage)) if (!isKeptText(key)) localStorage.removeItem(key);
}

/** Runs every step, whatever fails, and names the parts of which something is left. */
async function clearEverything(): Promise<string[]> {
  const steps: [tag: string, part: string, clear: () => unknown][] = [
    ['[clearCache]', translateText('map items and settings'), clearRecords],
    ['[clearCache] caches', translateText('cached map tiles'), clearCaches],
    ['[clearCache] native exports', translateText('exported files'), clearExports],
    ['[clearCache] localStorage', translateText('display choices'), clearTexts],
  ];
  const left: string[] = [];
  for (const [tag, part, clear] of steps) {
    try {
      await clear();
    } catch (error) {
      console.warn(tag, error);
      left.push(part);
    }
  }
  return left;
}

export async function clearCache(reload = reloadPage): Promise<void> {
  const title = translateText('Clear all data');
  const question = translateText(
    'Clear ALL saved map data and cache? This removes your objects, folders, settings and the cached map tiles, and cannot be undone.\n\nYour downloaded offline maps and POI data are kept and you stay signed in — export your objects first if you want a backup.',
  );
  if (!(await qConfirm(question, { title, okLabel: translateText('Clear everything'), danger: true }))) return;

  const left = await clearAlone(clearEverything);
  if (left.length > 0) {
    const parts = left.join(', ');
    await qAlert(
      translateText('Some data could not be removed: {parts}. Restart the app and clear again.', { parts }),
      {
        title,
      },
    );
  }
  reload();
}
