/*
 * Sends small pieces of code and markup through `readCode` or `readMarkup` and on into
 * `makeCatalog`, as the real run does, but with short manual tables of its own. The first test
 * follows good input to its keys and to the written catalogue. The two tables after it hold input
 * that must give exactly one fault each, so a second message for the same mistake also fails.
 */
import { expect, test } from 'vitest';
import { makeCatalog, writeCatalog } from './make-catalog.mjs';
import { readCode } from './read-code.mjs';
import { readMarkup } from './read-markup.mjs';

/**
 * `ui.settings_account` shows a named key beside a row that holds the same text, and
 * `ui.grid_colour` a key that its text wouldn't give.
 */
const manual = {
  textsWithSameWords: [['Account', 'ACCOUNT']],
  unusedTexts: ['Night'],
  textsByKey: { 'ui.settings_account': 'Account', 'ui.grid_colour': 'Grid color' },
};
/**
 * The last argument says that translators know `ui.account`, so `Account` in code would keep that
 * derived key. `Grid color` has no such key and is served by its named one.
 */
const collect = (...found) => makeCatalog(found, manual, new Set(['ui.account']));
const collectCode = (source) => collect(readCode(source, 'a.ts'));
const collectPage = (source) => collect(readMarkup(source, 'a.html'));

test('the texts of code and page come under their keys', () => {
  // `label` and `size: 3` hold no literal text and must add nothing, without a fault.
  const code = `
    translateText('Saved {name}', { name });
    translateEscaped(isOpen ? 'Hide' : 'Show');
    translatePlural('{n} item', '{n} items', n);
    translateText(label);
    translateText('ACCOUNT');
    translateText('Grid color');
    const kinds = { line: 'A line', size: 3 };
    translateOnRead(kinds);
    const rail = [{ id: 'menu', label: 'Menu', i18n: 'ui.menu' }];`;
  // The comment must be skipped, the `>` within quotes mustn't end the tag, and the paragraph must
  // become one line with its entity decoded.
  const page = `
    <!-- <b data-i18n="ui.old">Old</b> -->
    <b class="x>y" data-i18n="ui.settings_account">Account</b>
    <p data-i18n="ui.two_lines_you_me">
      Two lines:
      you &amp; me
    </p>
    <input title='Find "it"' data-i18n-title="ui.find_it">`;
  const { entries, faults } = collect(readCode(code, 'a.ts'), readMarkup(page, 'a.html'));
  expect(faults).toEqual([]);
  expect(Object.fromEntries(entries)).toEqual({
    'ui.a_line': 'A line',
    'ui.account_2': 'ACCOUNT',
    'ui.find_it': 'Find "it"',
    'ui.grid_colour': 'Grid color',
    'ui.hide': 'Hide',
    'ui.menu': 'Menu',
    'ui.n_items': { one: '{n} item', other: '{n} items' },
    'ui.night': 'Night',
    'ui.saved_name': 'Saved {name}',
    'ui.settings_account': 'Account',
    'ui.show': 'Show',
    'ui.two_lines_you_me': 'Two lines: you & me',
  });
  // `ui.account_2` can't be derived from `ACCOUNT`, so it is written out. `ui.find_it` follows
  // from its text, so only the text is written.
  expect(writeCatalog(entries)).toContain('  { key: "ui.account_2", text: "ACCOUNT" },\n  "Find \\"it\\"",\n');
});

// The first row clashes with a text found earlier, the second with a row of the manual table, so
// their messages ask for different remedies.
test.each([
  ["translateText('Undo'); translateText('Undo…')", /"Undo…" has the words of "Undo" \(a.ts:1\): put both/],
  ["translateText('Account!')", /"Account!" has the words of "Account": add it/],
  [`translateText(\`Saved \${name}\`)`, /use a \{name\} placeholder/],
  ["translateText('Saved ' + name)", /use a \{name\} placeholder/],
  ["\ntranslateKey('ui.nowhere')", /^a.ts:2 no text has the key ui.nowhere/],
])('%j in code is a fault', (source, fault) => {
  expect(collectCode(source).faults).toEqual([expect.stringMatching(fault)]);
});

// `ui.shut` isn't a named key, so it is held against the derived `ui.close`. `ui.grid_colour` is
// named, so its text is compared instead.
test.each([
  ['<b data-i18n="ui.shut">Close</b>', /"Close" has the key ui.close, not ui.shut/],
  ['<b data-i18n="ui.close"><i></i>Close</b>', /holds more than text/],
  ['<b data-i18n="ui.grid_colour">Grid colour</b>', /differs from the text of ui.grid_colour/],
  ['<b data-i18n-title="ui.close">Close</b>', /no attribute "title"/],
])('%j on a page is a fault', (source, fault) => {
  expect(collectPage(source).faults).toEqual([expect.stringMatching(fault)]);
});
