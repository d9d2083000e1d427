/**
 * Every `feature.ts` is a feature that loads by itself: at the first call of one of its actions, or while the page is
 * idle.
 */
import { accountApiBase } from '../account/session/service-address';
import { recordError } from '../core/error-log';
import { services } from '../core/services';
import { wait, yieldToIdle } from '../core/timing';
import { loadGlyphs } from '../ui/icons';
import { addFeature, type Feature, lateCallsBegun } from '../ui/page-actions';

const modules = import.meta.glob<Feature>('../**/feature.ts');
const actions = import.meta.glob<string[]>('../**/feature.ts', { query: '?actions', import: 'default', eager: true });

/** Those of a service: where it has no address, the app doesn't have them, and hides their controls. */
const addresses: Record<string, () => string> = {
  './account-settings/feature.ts': accountApiBase,
  '../account/sign-in/feature.ts': accountApiBase,
  '../account/feedback/feature.ts': () => services.account,
};

/** Returns what loads each of them. Those come first that the buttons of the navigation bar need, in their order. */
export function addFeatures(): (() => Promise<void>)[] {
  const wanted = [...document.querySelectorAll<HTMLElement>('#bottomNav [data-click]')].map(
    ({ dataset }) => dataset.click ?? '',
  );
  const placeOf = (path: string): number => wanted.findIndex((action) => actions[path].includes(action)) + 1 || 99;
  return Object.entries(modules)
    .filter(([path]) => addresses[path]?.() !== '')
    .sort(([a], [b]) => placeOf(a) - placeOf(b))
    .map(([path, load]) =>
      addFeature(actions[path], () => {
        loadGlyphs().catch((error) => recordError(error, 'load-icons', 'warn')); // the next feature tries again
        return load();
      }),
    );
}

/** One after another, and after those that the user asks for. One that can't be loaded is tried again, for as long as it takes. */
export async function loadAllWhenIdle(features: (() => Promise<void>)[]): Promise<void> {
  const failed: typeof features = [];
  for (const load of features) {
    await lateCallsBegun();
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
