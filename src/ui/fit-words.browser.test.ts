/*
 * Checks `fitWords` against real layout, as it works from measured widths: first the font size and
 * the class it sets, then a loss of less than a pixel.
 */
import { expect, test } from 'vitest';
import { fitWords } from './fit-words';

// A letter of the text is 12 pixels wide.
test.each([
  ['Seen und Meere', /^$/, false],
  ['Sichtbarkeit', /^1[67]/, false],
  ['Hubschrauberlandeplatz', /^10px$/, true],
])('"%s" is written smaller only where its longest word has no room', (text, size, isTooLong) => {
  // "Sichtbarkeit" needs 12 × 12 = 144 pixels of 130, so its size is 20 × 129 / 144, about 17.9;
  // "Hubschrauberlandeplatz" needs 264, a share below 5/6, and its 9.7 pixels are raised to 10.
  document.body.innerHTML = `<div style="width: 130px; font: 20px monospace"><div class="tools-label">${text}</div></div>`;
  const label = document.querySelector('.tools-label') as HTMLElement;
  fitWords(document);
  expect(label.style.fontSize).toMatch(size);
  expect(label.classList.contains('too-long')).toBe(isTooLong);
});

test('a word that lacks a part of a pixel stays whole', () => {
  document.body.innerHTML =
    '<div style="width: min-content; font: 20px monospace; overflow-wrap: break-word"><div class="tools-label">Sicht</div></div>';
  const place = document.body.firstElementChild as HTMLElement;
  const { width, height } = place.getBoundingClientRect();
  place.style.width = `${width - 0.3}px`;
  // The word has to break first, or the last check would prove nothing.
  expect(place.offsetHeight).toBeGreaterThan(height);
  fitWords(document);
  expect(place.offsetHeight).toBeLessThanOrEqual(height);
});
