/*
 * Pins which spellings a search treats as equal, by folding both sides, and which letters it must
 * keep apart.
 */
import { expect, test } from 'vitest';
import { foldText } from './search-text';

test.each([
  ['iz', 'İz'],
  ['işaret', 'IŞARET'],
  ['POI', 'poi'],
  ['strasse', 'Straße'],
  ['χαρτης', 'ΧΆΡΤΗΣ'],
  ['ubersicht', 'Übersicht'],
  ['12', '１２'],
])('a search for %j finds %j', (query, text) => {
  expect(foldText(text)).toBe(foldText(query));
});

// が decomposes into か and a mark outside the range that `foldText` removes, and ø doesn't
// decompose at all.
test.each([
  ['か', 'が'],
  ['o', 'ø'],
])('%j is another letter than %j', (one, other) => {
  expect(foldText(one)).not.toBe(foldText(other));
});
