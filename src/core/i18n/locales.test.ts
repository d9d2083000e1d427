/*
 * Pins how browser language tags, locale codes and stored preferences turn into supported locales,
 * as tables of inputs and the results they must give.
 */
import { expect, test } from 'vitest';
import { localeFallbackChain, localesForPicker, negotiateLocale, normalizeLocalePreference } from './locales';

// For ['fr-CA', 'de-AT'] the tags are looked up in the order fr-ca, de-at, fr, de, so the first
// shortened one wins. zh-CN shortens to zh, which is neither a code nor an alias, hence English.
test.each([
  [['fr-CA', 'de'], 'de'], // an exact match beats a shortened one
  [['fr-CA', 'de-AT'], 'fr'],
  ['es-MX', 'es-419'],
  ['es-US', 'es'],
  ['pt-PT', 'pt'],
  ['zh-Hant-TW', 'zh-TW'],
  ['zh-CN', 'en'],
  ['nn-NO', 'nb'],
  ['en-GB', 'en'],
  [' en_NZ ', 'en-NZ'],
  [['', null, 7, 'constructor'], 'en'],
  [undefined, 'en'],
])('the browser languages %j give %s', (languages, locale) => {
  expect(negotiateLocale(languages)).toBe(locale);
});

test.each([
  ['pt-BR', ['pt-BR', 'pt', 'en']],
  ['en-AU', ['en-AU', 'en']],
  ['en', ['en']],
  ['xx', ['en']],
])('the texts of %s come from %j', (code, chain) => {
  expect(localeFallbackChain(code)).toEqual(chain);
});

test('a language choice is the code of a locale, never an alias', () => {
  expect(['PT-br', 'auto', 'sr-ME', 'xx', null].map(normalizeLocalePreference)).toEqual([
    'pt-BR',
    'auto',
    'auto',
    'auto',
    'auto',
  ]);
});

test('the language menu has English first and ignores accents in the order of the others', () => {
  const names = localesForPicker().map((locale) => locale.native);
  expect(names).toHaveLength(36);
  expect(names[0]).toBe('English');
  // By code units Č comes after D, so a plain sort would fail here.
  expect(names.indexOf('Čeština')).toBeLessThan(names.indexOf('Dansk'));
});
