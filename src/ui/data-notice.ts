/** Tells the user when the browser may delete the app's data, once there is something to lose. */
import { requestPersistentStorage } from '../archives/storage-status';
import { translateText } from '../core/i18n/translation';
import { readLocalText, writeLocalText } from '../core/storage/local-text';
import { wait } from '../core/timing';
import { showToast } from './toasts';

const toldKey = 'quarlith_may_lose_data_told';

const isInstalled = (): boolean => !matchMedia('(display-mode: browser)').matches;

/** One time for each device. */
export async function askToKeepData(): Promise<void> {
  if ((await requestPersistentStorage()) !== 'refused') return;
  // It would cover the sheet in which the user is working, or replace the message that the first map is saved.
  while (document.querySelector('[role=dialog].open, .q-dlg-backdrop.open, #qStatusBanner')) await wait(1000);
  if (isInstalled() || readLocalText(toldKey) || !writeLocalText(toldKey, '1')) return;
  const message = translateText(
    'This browser may delete your maps and items when the device runs out of space. Install the app to keep them.',
  );
  showToast(message, { type: 'warn', duration: 12_000 });
}
