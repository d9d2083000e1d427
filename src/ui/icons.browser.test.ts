/*
 * Puts `data-icon` placeholders into a real page and looks at what `hydrateIcons` makes of them:
 * the drawn shape, the size, and the choice between picture and glyph. `hydrate` replaces the
 * whole body each time, so a case sees only its own markup. The shapes are kept by the icons
 * module once loaded, so the test that starts without them has to come before any other that loads
 * them.
 */
import { afterEach, expect, test } from 'vitest';
import { hydrateIcons, loadGlyphs, renderIconSvg } from './icons';

afterEach(() => document.body.replaceChildren());

test('icons that are there before their shapes are drawn once these have loaded', async () => {
  const shape = () => document.querySelector('[data-icon] path')?.getAttribute('d');
  hydrate('<i data-icon="close"></i>');
  expect(shape()).toBeNull();
  hydrate('<i data-icon="close"><svg><path d="M0 0"/></svg></i>'); // which came with the page
  expect(shape()).toBe('M0 0');
  // The path kept its `data-glyph` beside the borrowed `M0 0`; by that mark `addGlyphs` finds it
  // and puts in the real shape.
  await loadGlyphs();
  expect(renderIconSvg('close')).toContain(shape());
});

function hydrate(markup: string): HTMLElement {
  document.body.innerHTML = markup;
  hydrateIcons();
  return document.querySelector('[data-icon]') as HTMLElement;
}

const close = '<i data-icon="close"></i>';

// Where several places match, the last in the list of sizes counts: the row in `#topbar` matches
// 22 and then 18, the floating button in `#brControls` 22 and then 26.
test.each([
  ['a plain place', close, 20],
  ['the map buttons', `<div id="brControls">${close}</div>`, 22],
  ['a close button in the map buttons', `<div id="brControls"><b class="ct-sheet-close">${close}</b></div>`, 22],
  ['a row of the map items', `<div id="topbar"><div class="obj-item">${close}</div></div>`, 18],
  ['a row in a context menu', `<div id="contextMenu"><div class="obj-item">${close}</div></div>`, 18],
  ['a menu entry with a large icon', '<i class="ct-item-icon" data-icon="close"></i>', 22],
  ['a floating button', `<div id="brControls"><b class="obj-fab">${close}</b></div>`, 26],
])('an icon in %s has its size', (_place, markup, size) => {
  expect(hydrate(markup).querySelector('svg')?.getAttribute('width')).toBe(String(size));
});

test('a layer key shows its picture, but its glyph in the lists of overlays', () => {
  const panel = hydrate('<i class="ui-icon" data-icon="terrain" data-icon-label="Voyager"></i>');
  expect(panel.classList).toContain('ui-icon--thumb');
  expect(panel.querySelector('img')?.alt).toBe('Voyager');

  const listed = hydrate('<p id="overlayCatalog"><i class="ui-icon--thumb" data-icon="terrain"></i></p>');
  expect(listed.classList).not.toContain('ui-icon--thumb');
  // The browser writes the path with a closing tag, the drawn markup closes it in itself.
  expect(listed.innerHTML.replace('></path>', '/>')).toBe(renderIconSvg('terrain'));
});

test('an element that changes its icon keeps nothing of the former one', () => {
  const element = hydrate('<i data-icon="osm">old</i>');
  element.dataset.icon = 'search';
  hydrateIcons();
  expect(element.querySelector('img')).toBeNull();
  expect(element.classList).not.toContain('ui-icon--thumb');
  // The text `old` has to go as well as the first icon: only the new drawing is left.
  expect(element.children).toHaveLength(1);
});
