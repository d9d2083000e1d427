import { loadOfflineArchives } from '../../archives/archive-list';
import { APP_VERSION } from '../../core/app-version';
import { timeBootPhase } from '../../core/boot-trace';
import { recordError } from '../../core/error-log';
import { restoreLocale, translatePlural, translateText } from '../../core/i18n/translation';
import { loadMapItems } from '../../objects/store/persistence';
import { showToast } from '../../ui/toasts';
import { setBootProgress } from './boot-screen';

/** Nothing is saved over items that could not be read, so the page goes on without them and says so. */
async function loadItems(): Promise<void> {
  try {
    await timeBootPhase('loadData', loadMapItems);
  } catch (error) {
    recordError(error, 'load-user-data');
    const message = translateText(
      'Your map items could not be loaded. Nothing is saved over them: reload the page to try again.',
    );
    showToast(message, { type: 'error', duration: 12_000 });
  }
}

/** Those that come with the app. They can be large and come over the network: nothing waits for them. */
export async function seedArchives(): Promise<void> {
  try {
    const { bootstrapBundledArchives } = await import('../../offline/downloads/archive-import');
    const seeded = await timeBootPhase('bootstrapBundledArchives', () =>
      bootstrapBundledArchives('maps', undefined, { stamp: APP_VERSION }),
    );
    if (seeded.length > 0) {
      await loadOfflineArchives();
      const count = { seeded: seeded.length };
      showToast(
        translatePlural(
          'Loaded {seeded} bundled offline map',
          'Loaded {seeded} bundled offline maps',
          count.seeded,
          count,
        ),
        4000,
      );
    }
  } catch (error) {
    console.warn('[archives] bootstrap failed', error);
  }
}

export async function loadUserData(): Promise<void> {
  setBootProgress(40, 'Loading your data…');
  const loads = [loadItems(), restoreLocale(), timeBootPhase('loadOfflineArchives', loadOfflineArchives)];
  setBootProgress(56, 'Loading offline maps…');
  await timeBootPhase('userData+archives', () => Promise.all(loads));
}
