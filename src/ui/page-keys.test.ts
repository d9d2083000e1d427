import { expect, test } from 'vitest';
import { shortcutKey } from './page-keys';

test.each([
  ['я', 'KeyZ', 'z'], // Ukrainian
  ['б', 'Comma', ','],
  ['Λ', 'KeyL', 'L'], // Greek
  ['w', 'KeyZ', 'w'], // French
  ['ü', 'KeyG', 'ü'], // Turkish
  ['?', 'Minus', '?'],
  ['Escape', 'Escape', 'Escape'],
])('%s on the key %s counts as %s', (key, code, letter) => {
  expect(shortcutKey({ key, code })).toBe(letter);
});
