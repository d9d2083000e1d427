/** Tells the user when the browser may delete the app's data, once there is something to lose, and when some is lost. */
import { requestPersistentStorage } from '../archives/storage-status';
import { recordError } from '../core/error-log';
import { translateText } from '../core/i18n/translation';
import { noteData } from '../core/storage/had-data';
import { readLocalText, writeLocalText } from '../core/storage/local-text';
import { wait } from '../core/timing';
import { qAlert } from './dialogs';
import { showToast } from './toasts';

const toldKey = 'quarlith_may_lose_data_told';

const isInstalled = (): boolean => !matchMedia('(display-mode: browser)').matches;

/** One time for each device. */
export async function askToKeepData(): Promise<void> {
  noteData();
  if ((await requestPersistentStorage()) !== 'refused') return;
  // It would cover the sheet in which the user is working, and be replaced by the message that the first track is saved.
  do await wait(1000);
  while (document.querySelector('[role=dialog].open, .q-dlg-backdrop.open, #qStatusBanner'));
  if (isInstalled() || readLocalText(toldKey) || !writeLocalText(toldKey, '1')) return;
  const message = translateText('This browser may delete your maps and items when space runs out.');
  showToast(`${message} ${howToKeepThem()}`, { type: 'warn', duration: 12_000 });
}

/** Only browsers on iPhones and iPads know `standalone`. There, the installed app has a storage of its own. */
const howToKeepThem = (): string =>
  'standalone' in navigator
    ? translateText('Add the app to the Home Screen with “Share”, and take them there with Export Map.')
    : translateText('To keep them, look for “Install” or “Add to Home Screen” in its menu.');

/** For data of which nothing has come back. */
export function tellOfDeletedData(): Promise<unknown> {
  recordError('The browser has deleted the stored data', 'deleted-data', 'warn');
  const message = translateText(
    'The browser has deleted what this app had stored, such as map items, saved maps and offline maps. The device probably ran out of space. What you still see on the map is saved again as soon as there is room.',
  );
  return qAlert(message, { title: translateText('Stored data is gone') });
}

export function tellOfRestoredData(): void {
  recordError('The database was missing', 'restored-second-copy', 'warn');
  const message = translateText(
    'The browser had lost this app’s database. Your map items and settings are back from their second copy: check your latest changes.',
  );
  showToast(message, { type: 'warn', duration: 12_000 });
}

export function tellOfDamagedItems(): void {
  const message = translateText(
    'Some stored map items are damaged and can’t be shown. What is left of them is kept on this device; the others are safe.',
  );
  showToast(message, { type: 'warn', duration: 12_000 });
}
