/** Keeps cleared data from coming back: features save when the page hides and after pauses, in every tab. */
import { moduleState } from '../core/module-state';
import { accountRecordKey, closeStoreExcept } from '../core/storage/key-value-store';

export const isKeptRecord = (key: string): boolean =>
  key.startsWith('quarlith_overpass_store_v2:') || key === 'quarlith_overpass_cache_v1' || key === accountRecordKey;

/** The session's token belongs to the server that `quarl_api_base` names. */
const keptTexts = new Set([
  'quarlith_perm_state_v2',
  'quarlith_perms_v1',
  'quarlith_onboarded',
  'quarlith_local_id',
  'quarl_api_base',
]);

/** A plugin that was taken down stays so. */
export const isKeptText = (key: string): boolean => keptTexts.has(key) || key.startsWith('quarlith.plugins.revoked.');

/** Held by all pages that may write, and alone by the one that clears. Pages without https have no locks. */
const lockName = 'quarlith-writers';
const channel = new BroadcastChannel('quarlith-cleared');
/** Milliseconds for the other pages to end their writing. One that the device has put to sleep doesn't answer. */
const patience = 3000;

const state = moduleState(() => ({ closed: new AbortController() }));

const untilAborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal.aborted) resolve();
    signal.addEventListener('abort', () => resolve());
  });

/** None of them may bring data back before the page is gone. */
function closeWriters(): void {
  closeStoreExcept(isKeptRecord);
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, text) {
    if (this !== localStorage || isKeptText(key)) setItem.call(this, key, text);
  };
  state.closed.abort();
}

/** Runs the clearing when no page writes any more. */
export async function clearAlone<Result>(clear: () => Promise<Result>): Promise<Result> {
  closeWriters();
  if (!navigator.locks) return clear().finally(() => channel.postMessage('cleared'));
  const clearing = navigator.locks
    .request(lockName, { signal: AbortSignal.timeout(patience) }, clear)
    .catch(() => navigator.locks.request(lockName, { steal: true }, clear));
  channel.postMessage('clearing');
  return clearing;
}

export const reloadPage = (): void => location.reload();

/**
 * The app in another tab still holds the cleared data in memory. It writes nothing more when the clearing begins, and
 * starts again when that has ended, also with the death of the page that clears.
 */
export function reloadWhenCleared(reload = reloadPage): void {
  const startAgain = async (): Promise<void> => {
    closeWriters();
    await (navigator.locks ? navigator.locks.request(lockName, { mode: 'shared' }, reload) : reload());
  };
  channel.addEventListener('message', startAgain, { once: true });
  // Without a lock, this page was opened during a clearing.
  const write = (lock: Lock | null): Promise<void> => (lock ? untilAborted(state.closed.signal) : startAgain());
  navigator.locks?.request(lockName, { mode: 'shared', ifAvailable: true }, write).catch(startAgain);
}
