/** Keeps cleared data from coming back: features save when the page hides and after pauses. */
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

/** None of them may bring data back before the page is gone. */
export function closeWriters(): void {
  closeStoreExcept(isKeptRecord);
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, text) {
    if (this !== localStorage || isKeptText(key)) setItem.call(this, key, text);
  };
}

const channelName = 'quarlith-cleared';
export const reloadPage = (): void => location.reload();

export const tellOtherPages = (): void => new BroadcastChannel(channelName).postMessage('cleared');

/** The app in another tab still holds the cleared data in memory, and would save it again. */
export function reloadWhenCleared(reload = reloadPage): void {
  new BroadcastChannel(channelName).addEventListener('message', () => {
    closeWriters();
    reload();
  });
}
