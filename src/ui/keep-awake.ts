/** Keeps the screen on. */
import { attempt } from '../core/error-log';
import { host } from '../core/host';
import type { KeepAwakePlugin } from '../core/host-plugins';
import { moduleState } from '../core/module-state';
import { settings } from '../core/settings/settings';

const state = moduleState(() => ({
  lock: null as WakeLockSentinel | null,
  lastChange: Promise.resolve(true),
  /** Something runs that a dark screen would stop. */
  isNeeded: false,
}));

const isSupported = async (plugin: KeepAwakePlugin): Promise<boolean> => {
  try {
    return (await plugin.isSupported()).isSupported;
  } catch {
    return true; // Older shells can't say, but can do it.
  }
};

async function change(isSet: boolean): Promise<boolean> {
  const on = isSet || state.isNeeded;
  const plugin = host().keepAwake;
  if (plugin && (await isSupported(plugin))) {
    await (on ? plugin.keepAwake() : plugin.allowSleep());
    return true;
  }
  // The browser releases the lock itself while the page is hidden.
  const isHeld = state.lock !== null && !state.lock.released;
  if (on && !isHeld) {
    if (!navigator.wakeLock) return false;
    state.lock = await navigator.wakeLock.request('screen');
  } else if (!on && isHeld) {
    await state.lock?.release();
    state.lock = null;
  }
  return true;
}

/** For the user's setting. Tells whether the request took effect. Requests run one after another, so that the last one counts. */
export function setKeepAwake(on: boolean): Promise<boolean> {
  state.lastChange = state.lastChange.catch(() => false).then(() => change(on));
  return state.lastChange;
}

/** While `on`, the screen stays on whatever the setting says. */
export function needScreen(on: boolean): Promise<boolean> {
  state.isNeeded = on;
  return setKeepAwake(settings.keepScreenOn);
}

/** Follows the setting for the life of the page: the lock ends whenever the page is hidden. */
export function followKeepAwakeSetting(): void {
  const renew = (): void => {
    const isWanted = settings.keepScreenOn || state.isNeeded;
    if (isWanted && document.visibilityState === 'visible') void attempt('keep-awake', () => setKeepAwake(true));
  };
  renew();
  document.addEventListener('visibilitychange', renew);
}
