/*
 * Checks the translated catalogues against the English one with the rules of
 * `translation-rules.mjs`. The list of English entries is first turned back into a record by key,
 * since the rules look texts up that way. Each other file in the catalogue folder then becomes a
 * test of its own, so a new language is covered as soon as its file is there. The last tests try
 * the rules for single texts on small examples.
 */
import { readdirSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import entries from '../../src/catalog/en.ts';
import { textKey } from '../../src/core/i18n/text-key.js';
import { findCatalogFaults, findTextFaults, languages, overrides } from './translation-rules.mjs';

const english = Object.fromEntries(
  entries.map((entry) => {
    // An entry is a text, a plural pair, or either of them under `text` beside a `key`. Without a
    // key, it follows from the text, for a pair from `other`, as in `writeCatalog`.
    const value = entry.text ?? entry;
    return [entry.key ?? textKey(value.other ?? value), value];
  }),
);
const load = async (locale) => (await import(`../../src/catalog/${locale}.ts`)).default;
const locales = readdirSync('src/catalog')
  .map((file) => file.replace(/\.ts$/, ''))
  .filter((locale) => locale !== 'en');

test.each(locales)('the catalogue of %s follows the English texts', async (locale) => {
  // An override is also compared with the catalogue behind it. For `en` that must be the record
  // made above, since the file itself exports a list.
  const base = overrides[locale]?.base;
  const behind = base && { locale: base, catalog: base === 'en' ? english : await load(base) };
  expect(findCatalogFaults(locale, await load(locale), english, behind)).toEqual([]);
});

describe('a translation', () => {
  const { letters } = languages.de;

  test('may move what the English text has', () => {
    expect(
      findTextFaults('„{name}“ löschen?\nEinstellungen ▸ Über', 'Delete "{name}"?\nSettings ▸ About', letters),
    ).toEqual([]);
  });

  test.each([
    ['Gelöscht', 'Deleted {n}', /placeholders/],
    ['Löschen? Sicher', 'Delete?\nSure', /line breaks/],
    ['Lädt', 'Loading…', /marks/],
    ['Lädt ', 'Loading', /white space/],
    ['<b>Lädt</b>', 'Loading', /markup/],
    ['Łädt', 'Loading', /another language: Ł/],
    ['Кaрта', 'Map', /mixes alphabets/],
    ['', 'Map', /empty/],
  ])('%j is a fault for %j', (text, source, fault) => {
    expect(findTextFaults(text, source, letters).join()).toMatch(fault);
  });
});
