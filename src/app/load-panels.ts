/** Loads the part of the app that answers the user. */
import { recordError } from '../core/error-log';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { setActionLoader } from '../ui/page-actions';
import { showToast } from '../ui/toasts';

type Panels = typeof import('./panels');

const state = moduleState(() => ({ loading: undefined as Promise<Panels> | undefined }));

async function load(): Promise<Panels> {
  try {
    const panels = await import('./panels');
    panels.startPanels();
    return panels;
  } catch (error) {
    state.loading = undefined; // the next press tries again
    recordError(error, 'load-panels');
    const advice = translateText('Part of the app could not be loaded. Check the connection and reload the page.');
    showToast(advice, { type: 'error', duration: 12_000 });
    throw error;
  }
}

export function loadPanels(): Promise<Panels> {
  state.loading ??= load();
  return state.loading;
}

/** The first press or key needs it, wherever it goes. */
export function loadPanelsWhenUsed(): void {
  setActionLoader(loadPanels);
  for (const type of ['pointerdown', 'keydown']) {
    addEventListener(type, () => void loadPanels().catch(() => {}), { once: true, capture: true });
  }
}
