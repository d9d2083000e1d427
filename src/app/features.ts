/**
 * Every `feature.ts` is a feature that loads by itself: at the first call of one of its actions, or while the page is
 * idle.
 */
import { recordError } from '../core/error-log';
import { wait, yieldToIdle } from '../core/timing';
import { loadGlyphs } from '../ui/icons';
import { addFeature, type Feature } from '../ui/page-actions';

const modules = import.meta.glob<Feature>('../**/feature.ts');
const actions = import.meta.glob<string[]>('../**/feature.ts', { query: '?actions', import: 'default', eager: true });

/** The drawer, and the gestures that close sheets: they come first, as users expect them from the first tap on. */
const isFirst = (path: string): boolean => path === '../shell/feature.ts';

/** Returns what loads each of them. */
export const addFeatures = (): (() => Promise<void>)[] =>
  Object.entries(modules)
    .sort(([a], [b]) => Number(isFirst(b)) - Number(isFirst(a)))
    .map(([path, load]) =>
      addFeature(actions[path], () => {
        loadGlyphs().catch((error) => recordError(error, 'load-icons', 'warn')); // the next feature tries again
        return load();
      }),
    );

/** One after another. One that can't be loaded is tried again, for as long as it takes. */
export async function loadAllWhenIdle(features: (() => Promise<void>)[]): Promise<void> {
  const failed: typeof features = [];
  for (const load of features) {
    await yieldToIdle();
    await load().catch((error) => {
      recordError(error, 'load-feature', 'warn');
      failed.push(load);
    });
  }
  if (failed.length === 0) return;
  await wait(60_000);
  await loadAllWhenIdle(failed);
}
