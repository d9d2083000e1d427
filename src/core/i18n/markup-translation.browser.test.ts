import { beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../testing/eventually';
import { resetModuleState } from '../module-state';
import { partingStore } from '../storage/key-value-store';
import { catalogLoaders } from './catalogs';
import { formatDate, formatNumber, formatTime } from './locale-formatting';
import { translate } from './markup-translation';
import { currentLocale, getLocalePreference, initI18n, restoreLocale, setLocale } from './translation';

vi.mock('../../catalog/en', () => ({ default: ['Close', 'Search place'] }));
catalogLoaders.set('fr', async () => ({ default: { 'ui.close': 'Fermer', 'ui.search_place': 'Chercher un lieu' } }));

const panel = document.createElement('section');
/**
 * Parsed nodes replace the old ones, which a mutation observer gets as added nodes.
 */
const write = (markup: string) => panel.replaceChildren(document.createRange().createContextualFragment(markup));

beforeEach(() => {
  write('');
  document.body.append(panel);
});

test('marked texts and attributes follow the language there and back', async () => {
  write('<b data-i18n="ui.close">Close</b><input data-i18n-placeholder="ui.search_place" placeholder="Search place">');
  await setLocale('fr');
  expect(panel.textContent).toBe('Fermer');
  expect(panel.querySelector('input')?.placeholder).toBe('Chercher un lieu');
  expect(document.documentElement.lang).toBe('fr');
  // The way back works because a translation replaces only the text: the element keeps its marker,
  // and with it the key.
  await setLocale('en');
  expect(panel.textContent).toBe('Close');
});

test('an element with an icon beside its text and one with an unknown key keep their markup', async () => {
  await setLocale('fr');
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  write('<b data-i18n="ui.close"><i></i> Shut</b><b data-i18n="ui.nowhere">Own text</b>');
  // Neither element counts: the first has a child that new text would delete, the second a key
  // without an entry.
  expect(translate(panel)).toBe(0);
  expect(panel.textContent).toBe(' ShutOwn text');
  expect(warn.mock.calls.map(([message]) => message)).toEqual([
    '[i18n] data-i18n on an element with children would delete them; move it to the text span. key=ui.close',
    "[i18n] no catalog entry for ui.nowhere; keeping the markup's own text. Declare it in scripts/i18n-manual.",
  ]);
});

test('after a start in the stored language, markup added later is translated', async () => {
  localStorage.setItem('quarlith_locale', 'fr');
  expect(await initI18n()).toBe('fr');
  // The marker is on the input, not on the added paragraph, so the observer has to look below the
  // added node too.
  write('<p><input data-i18n-placeholder="ui.search_place"></p>');
  // Observers report after the current script, so the text can't be expected at once.
  await eventually(() => expect(panel.querySelector('input')?.placeholder).toBe('Chercher un lieu'));
});

test('a chosen language is back after a browser was killed that had not written it to the disk', async () => {
  await setLocale('fr');
  const copy = () => partingStore.getItem<{ text: string }>('quarlith_text.quarlith_locale');
  // The copy has to be there before local storage is cleared, or `restoreLocale` would find
  // nothing to bring back.
  await eventually(async () => expect((await copy())?.text).toBe('fr'));
  localStorage.clear();
  resetModuleState();
  // The start finds no choice and takes the browser's languages. It writes 'auto' with
  // `writeLocalText` only, so the lasting copy still says 'fr'.
  expect(await initI18n()).toBe('en');
  await restoreLocale();
  expect([currentLocale(), getLocalePreference()]).toEqual(['fr', 'fr']);
});

test('a language that the browser lacks has English month names, and European dates, times and numbers', async () => {
  // Months count from 0, so 6 is July. The parts are local time, which keeps 17:05 the same in any
  // time zone.
  const july = new Date(2025, 6, 1, 17, 5);
  await setLocale('fr');
  expect(formatDate(july, { month: 'long' })).toBe('juillet');
  expect(formatNumber(1.5)).toBe('1,5');
  for (const locale of ['lb', 'sq', 'mk', 'is']) {
    // An empty catalogue is enough for the language to be chosen; without a loader `setLocale`
    // would go back to 'auto'.
    catalogLoaders.set(locale, async () => ({}));
    await setLocale(locale);
    // A soft expectation lets the loop go on, so one run shows each language that fails.
    expect
      .soft([formatDate(july, { month: 'long' }), formatDate(july), formatTime(july), formatNumber(1.5)], locale)
      .toEqual(['July', '01/07/2025', '17:05', '1,5']);
  }
});
