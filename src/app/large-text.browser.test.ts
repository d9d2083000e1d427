/*
 * Checks in a real browser that the page frame stays usable on small screens, mostly with text of
 * twice the size. Each test sets the viewport before it puts up the frame, and all but the last
 * then double the root font size and wait for the font, since a fallback font would give other
 * widths. The last one tests the height of the map bars instead. What the tests change on the root
 * element is undone after each.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import './design/tokens.css';
import './design/controls.css';
import './frame.css';
import '../objects/drawing/tools-sheet.css';
import '../ui/sheets.css';
import german from '../catalog/de';
import { showPageFrame } from '../testing/page-frame';
import { showMapBar } from '../ui/map-bars';

/**
 * Read before a test runs, as one of them sets the language to German.
 */
const { lang } = document.documentElement;
afterEach(() => {
  document.documentElement.removeAttribute('style');
  document.documentElement.lang = lang;
});

/** A word that is broken takes a line more than there are words. */
function isReadable(label: HTMLElement): boolean {
  // The rectangles of a range show where its text lies, and pieces on the same line share their
  // top. Two words on two lines pass; a third line means that a word was broken.
  const range = new Range();
  range.selectNodeContents(label);
  const lines = new Set([...range.getClientRects()].map(({ top }) => top)).size;
  // The width is compared as well, for a long word that isn't broken but runs out of its label.
  return lines <= label.textContent.split(' ').length && label.scrollWidth <= label.clientWidth;
}

test.each([
  [390, 844],
  [360, 640],
  [844, 390],
])('text of twice the size is readable on tabs and tools, %i × %i', async (width, height) => {
  await page.viewport(width, height);
  showPageFrame();
  document.documentElement.style.fontSize = '200%';
  document.getElementById('addObjMenu')?.classList.add('open');
  await document.fonts.load('600 24px Inter');
  const labels = [...document.querySelectorAll<HTMLElement>('.bottom-nav-label, .tools-label')];
  const shown = labels.filter((label) => label.checkVisibility());
  // Without enough visible labels, the next check would pass on an empty list.
  expect(shown.length).toBeGreaterThan(10);
  expect(shown.filter((label) => !isReadable(label)).map((label) => label.textContent)).toEqual([]);
  const nav = document.getElementById('bottomNav') as HTMLElement;
  expect(nav.scrollWidth <= nav.clientWidth && nav.scrollHeight <= nav.clientHeight).toBe(true);
});

test.each([412, 390, 360])('with text of twice the size, German tabs stay on a screen %i wide', async (width) => {
  await page.viewport(width, 700);
  showPageFrame();
  document.documentElement.style.fontSize = '200%';
  document.documentElement.lang = 'de';
  // The texts come straight from the German catalogue, by the key that each label carries.
  for (const label of document.querySelectorAll<HTMLElement>('.bottom-nav-label')) {
    label.textContent = String(german[label.dataset.i18n as keyof typeof german]);
  }
  await document.fonts.load('600 24px Inter');
  const nav = document.getElementById('bottomNav') as HTMLElement;
  expect(nav.scrollWidth).toBeLessThanOrEqual(nav.clientWidth);
});

test.each([390, 360])('coordinates and weather of twice the text size share a screen %i wide', async (width) => {
  await page.viewport(width, 700);
  showPageFrame();
  document.documentElement.style.fontSize = '200%';
  await document.fonts.load('600 24px Inter');
  const [coordinates, weather] = ['sbCoords', 'wxSub'].map((id) => document.getElementById(id) as HTMLElement);
  coordinates.textContent = '39.82830°, -98.57950°';
  weather.textContent = 'Thunderstorm · 42 mph';
  const boxes = ['coordBox', 'weatherBox'].map((id) => document.getElementById(id) as HTMLElement);
  expect(boxes.filter((box) => box.scrollWidth > box.clientWidth)).toEqual([]);
  expect(boxes[1].getBoundingClientRect().right).toBeLessThanOrEqual(width);
});

test('bars that are higher than the screen leave the map in sight, and all can be reached', async () => {
  await page.viewport(390, 844);
  showPageFrame();
  const bars = [...document.querySelectorAll<HTMLElement>('#mapBars > .map-bar')];
  for (const bar of bars) {
    bar.style.cssText = 'width: 100%; height: 300px';
    showMapBar(bar.id, true);
  }
  const isInSight = (bar: HTMLElement): boolean => {
    const { top, bottom } = bar.getBoundingClientRect();
    // The upper 30 % must stay free for the map: 844 × 0.3 = 253.2, which leaves 590.8 pixels. Two
    // bars of 300 need 600, so no two can be wholly in sight at once.
    return top >= 844 * 0.3 && bottom <= 844;
  };
  expect(bars.filter(isInSight).map(({ id }) => id)).toEqual(['drawingStatus']);
  // The far target is clamped to the scroll range, so it reaches the upper end even where
  // positions run below zero.
  document.getElementById('mapBars')?.scrollTo(0, -10_000);
  expect(bars.filter(isInSight).map(({ id }) => id)).toEqual(['trackBar']);
});
