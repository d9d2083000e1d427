/**
 * Opens the saved map that was on show when the app was closed. A map from a stranger could stop the page, and would then
 * do so at each start: so a note says which one is being opened, until it is drawn or the user leaves the page. The start
 * after one that got no further leaves that map out.
 */
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';
import { showToast } from '../../ui/toasts';
import { baseName } from '../basemaps/base-select';
import { defaultBaseKey } from '../basemaps/basemap-table';
import { currentMap } from '../map-view';
import { changeBaseLayer } from './basemap-switch';

const noteKey = 'quarlith_opening_map';

/** A note that another page has just written, as when the browser brings back two tabs, tells of no failure. */
export const openStoredArchive = (key: string): Promise<void> =>
  navigator.locks.request(noteKey, { ifAvailable: true }, (lock) => (lock ? openWithNote(key) : changeBaseLayer(key)));

async function openWithNote(key: string): Promise<void> {
  if (readLocalText(noteKey) === key) return leaveOut(key);
  writeLocalText(noteKey, key);
  const leaving = new AbortController();
  const forget = () => {
    leaving.abort();
    writeLocalText(noteKey, null);
  };
  document.addEventListener('visibilitychange', () => document.hidden && forget(), { signal: leaving.signal });
  await changeBaseLayer(key);
  await currentMap()?.once('idle');
  forget();
}

async function leaveOut(key: string): Promise<void> {
  await changeBaseLayer(defaultBaseKey);
  writeLocalText(noteKey, null);
  recordError(`${key} was never drawn at the last start`, 'map-left-out', 'warn');
  const message = translateText(
    '"{name}" is not shown, because the last start could not draw it. To try again, choose it under Layers.',
    { name: baseName(key) },
  );
  showToast(message, { type: 'warn', duration: 12_000 });
}
