/*
 * Follows a text from English to the page's language: it finds its key in the mocked English list,
 * the key finds a template in the active catalogues, and the placeholders are filled last. Only
 * English and the languages with a loader here are on offer. `setLocale` has to be awaited before
 * a text is read, because new catalogues count only once they are loaded and activated.
 */
import { expect, test, vi } from 'vitest';
import { getErrorLog } from '../error-log';
import { catalogLoaders, hasTranslationKey, isTranslated, selectPluralForm, translateKey } from './catalogs';
import { localesForPicker } from './locales';
import {
  currentLocale,
  getLocalePreference,
  onLocaleChange,
  setLocale,
  translateHtml,
  translateOnRead,
  translatePlural,
  translateText,
} from './translation';

// The first three texts would all get the key ui.close from their words, so two of them name their
// own. A plural pair has the key of its `other` form, ui.delete_n_items.
vi.mock('../../catalog/en', () => ({
  default: [
    'Close',
    { key: 'ui.close_2', text: 'CLOSE' },
    { key: 'ui.close_3', text: 'Close…' },
    { one: 'Delete {n} item?', other: 'Delete {n} items?' },
    'Open {name} in {place}',
  ],
}));

const catalogs = {
  fr: { 'ui.close': 'Fermer', 'ui.open_name_in_place': 'Dans {place}, ouvrir {name}' },
  pl: { 'ui.delete_n_items': { one: 'Usunąć {n} obiekt?', few: 'Usunąć {n} obiekty?', other: 'Usunąć {n} obiektu?' } },
  pt: { 'ui.close': 'Fechar', 'ui.close_2': 'FECHAR' },
  'pt-BR': { 'ui.close': 'Fechar já' },
  ja: {},
};
// Takes the app's own loaders away, so that the languages on offer are known.
catalogLoaders.clear();
for (const [code, catalog] of Object.entries(catalogs)) catalogLoaders.set(code, async () => ({ default: catalog }));

// 0, false and an empty string are values, while null or a missing param leaves the placeholder
// standing. `{constructor}` mustn't find what every object inherits, and `$&` mustn't act as a
// replacement pattern.
test.each([
  ['Hello {name}', { name: 'Ann {b}', b: 1 }, 'Hello Ann {b}'], // values are not filled again
  ['{a}{b}{c}', { a: 0, b: false, c: '' }, '0false'],
  ['{a} {b} {constructor}', { a: null }, '{a} {b} {constructor}'],
  ['Costs {price}', { price: '$& $1' }, 'Costs $& $1'],
  ['Close', undefined, 'Close'],
])('%j with %j reads %j', (text, params, expected) => {
  expect(translateText(text, params)).toBe(expected);
});

test('a text comes from the most specific catalogue that has it, at last from English', async () => {
  await setLocale('pt-br');
  expect(getLocalePreference()).toBe('pt-BR');
  // 'Close' is in both Portuguese catalogues and comes from pt-BR; 'CLOSE' is only in pt. 'close'
  // is no text of the English list, so it comes back as it is.
  expect(['Close', 'CLOSE', 'Open {name} in {place}', 'close'].map((text) => translateText(text))).toEqual([
    'Fechar já',
    'FECHAR',
    'Open {name} in {place}',
    'close',
  ]);
  expect(translateKey('ui.nowhere')).toBe('ui.nowhere');
  expect(hasTranslationKey('constructor')).toBe(false);
});

test('a text without a translation has that of one which differs only in capitals, a stop or brackets', async () => {
  const read = () => ['CLOSE', 'Close…'].map((text) => translateText(text));
  await setLocale('fr');
  // French lacks ui.close_2, so 'CLOSE' borrows from 'Close'. An ellipsis is more than a
  // difference in capitals, so 'Close…' stays English.
  expect(read()).toEqual(['Fermer', 'Close…']);
  await setLocale('en');
  expect(read()).toEqual(['CLOSE', 'Close…']);
});

test('a language without a catalogue is neither offered, nor chosen, nor negotiated', async () => {
  // 'sv' is a known locale but has no loader, so the choice becomes 'auto'. Of the languages,
  // sv-SE shortens to the same 'sv' and is passed over, and fr-CA gives 'fr'.
  expect(await setLocale('sv', ['sv-SE', 'fr-CA'])).toBe('fr');
  expect(getLocalePreference()).toBe('auto');
  expect(await setLocale('auto', ['en-NZ'])).toBe('en');
  expect(localesForPicker(isTranslated).map(({ code }) => code)).toEqual(['en', 'fr', 'pl', 'pt', 'pt-BR', 'ja']);
});

test('plural forms follow the rules of the active language', async () => {
  const ask = (n: unknown) => translatePlural('Delete {n} item?', 'Delete {n} items?', n);
  expect([ask(1), ask(0)]).toEqual(['Delete 1 item?', 'Delete 0 items?']);
  await setLocale('pl');
  // Polish has the category `many` for 5; the catalogue has no such form, so `other` is used.
  expect([ask(1), ask(3), ask(5)]).toEqual(['Usunąć 1 obiekt?', 'Usunąć 3 obiekty?', 'Usunąć 5 obiektu?']);
  // A lookup by the plural text alone picks the form by `n` too.
  expect(translateText('Delete {n} items?', { n: 1 })).toBe('Usunąć 1 obiekt?');
  await setLocale('ja'); // has one form for every count, also for the English text it falls back to
  expect(ask(1)).toBe('Delete 1 items?');
});

test('a pair without a catalogue entry has its singular for the number 1 only', () => {
  expect([1, '1', 0, 2].map((n) => translatePlural('{n} fox', '{n} foxes', n))).toEqual([
    '1 fox',
    '1 foxes',
    '0 foxes',
    '2 foxes',
  ]);
});

test('an unknown language has English plural rules, whatever the language of the device', () => {
  const forms = { one: 'one', other: 'other' };
  // For 'xx', well formed but unknown, `Intl` would take the device's language; 'no such code' is
  // malformed and would make it throw.
  expect(['xx', 'no such code'].map((locale) => selectPluralForm(forms, locale, 1))).toEqual(['one', 'one']);
});

test('a sentence with markup escapes its params and never fills them again', async () => {
  await setLocale('fr');
  // The `{place}` inside the name has to stay as text, and the fragment goes in unescaped, its
  // `$&` untouched. French also swaps the two placeholders.
  const sentence = translateHtml('Open {name} in {place}', { name: '<i>{place}</i>' }, { place: '<a>$&</a>' });
  expect(sentence).toBe('Dans <a>$&</a>, ouvrir &lt;i&gt;{place}&lt;/i&gt;');
});

test('a label table follows the language', async () => {
  // The frozen table can't be changed, so the view is a new object with getters. Spreading it
  // reads them in the language of that moment.
  const labels = translateOnRead(Object.freeze({ close: 'Close', size: 3 }));
  expect({ ...labels }).toEqual({ close: 'Close', size: 3 });
  await setLocale('fr');
  expect(labels.close).toBe('Fermer');
});

test('a catalogue that fails to load leaves English and is tried again', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The first call fails and the second succeeds. This catalogue comes without a `default`, which
  // is accepted as well.
  const load = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ 'ui.close': 'Zavřít' });
  catalogLoaders.set('cs', load);
  await setLocale('cs');
  // The language changes although its texts are missing, and each text falls back to English.
  expect([currentLocale(), translateText('Close')]).toEqual(['cs', 'Close']);
  expect(warn).toHaveBeenCalledWith('[i18n] catalog cs failed to load; falling back', expect.any(Error));
  await setLocale('cs');
  expect(translateText('Close')).toBe('Zavřít');
});

test('the latest choice wins, also when its catalogue arrives first', async () => {
  // The Italian catalogue arrives only once French is active. By then a newer choice has been
  // counted, so the first call activates nothing and returns 'fr'.
  catalogLoaders.set('it', () => vi.waitUntil(() => currentLocale() === 'fr' && { 'ui.close': 'Chiudi' }, 20_000));
  const first = setLocale('it');
  await setLocale('fr');
  expect(await first).toBe('fr');
  expect(translateText('Close')).toBe('Fermer');
});

test('a failing listener is logged and the others still hear of the language', async () => {
  const heard: string[] = [];
  // Added first, so an error that stopped the round would keep the next listener from hearing.
  onLocaleChange(() => {
    throw new Error('no menu');
  });
  const stop = onLocaleChange((locale) => heard.push(locale));
  await setLocale('fr');
  stop();
  await setLocale('en');
  expect(heard).toEqual(['fr']);
  expect(getErrorLog()).toContainEqual(expect.objectContaining({ where: 'i18n-locale-listener' }));
});
