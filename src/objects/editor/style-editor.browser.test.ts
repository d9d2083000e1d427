/*
 * Runs the style editor in a real browser, through the page's own buttons and fields. Each test
 * starts on a new page frame, opens the edit dialog on an item and from there the style editor.
 * What is then clicked or typed is checked in the shared item style and in what the fields and
 * swatches show.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../app/design/tokens.css';
import '../../app/design/controls.css';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import { openObjectEditor } from './edit-dialog';
import * as editor from './feature';
import { itemStyle } from './item-style';

const element = (id: string) => document.getElementById(id) as HTMLInputElement;
const click = (selector: string) => document.querySelector<HTMLElement>(`#editStyleDialog ${selector}`)?.click();
const selected = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(`${selector}.selected`)].map(({ title }) => title);

/**
 * A value set by a script fires no event, so the input event is sent by hand. The focus stays
 * where it was.
 */
function type(id: string, text: string): void {
  element(id).value = text;
  element(id).dispatchEvent(new Event('input', { bubbles: true }));
}

beforeAll(() => addPageActions(editor));
beforeEach(() => {
  showPageFrame();
  bindControls(document);
});

/**
 * The edit dialog has to be open first, or the style editor doesn't open. The upper-case default
 * must still match the lower-case red swatch.
 */
function openOnMarker(color = '#EF4444'): void {
  openObjectEditor({ type: 'marker', latlng: { lat: 46.5, lng: 8 }, color });
  element('edStyleBtn').click();
}

test('cancelling restores the colour, pin and size, and applying keeps them', () => {
  openOnMarker();
  expect(selected('.style-swatch')).toEqual(['Red']);
  const before = { ...itemStyle() };
  const change = () => {
    click('[title=Green]');
    click('[data-pin=summit]');
    type('edIconSize', '1.5');
  };
  change();
  const changed = { color: '#22c55e', pinIcon: 'summit', iconSize: 1.5 };
  expect(itemStyle()).toEqual(changed);
  expect(selected('.pin-pick')).toEqual(['Summit']);
  click('.ui-btn:not(.primary)');
  expect(itemStyle()).toEqual(before);

  element('edStyleBtn').click();
  change();
  click('.primary');
  expect(itemStyle()).toEqual(changed);
  expect(element('edStyleSwatch').style.background).toBe('rgb(34, 197, 94)');
});

test('the numbers set the colour, and the field in use is not rewritten', () => {
  openOnMarker();
  element('qsR').focus();
  // Starting from 239, 68, 68, blue 12 gives `0c`, a word counts as 0 and 300 is held at 255, so
  // the colour ends as `#ff000c`.
  type('qsB', '12');
  type('qsG', 'word');
  type('qsR', '300');
  expect(itemStyle().color).toBe('#ff000c');
  expect(element('qsR').value).toBe('300');
  expect(element('qsHex').value).toBe('#FF000C');
  element('qsHex').focus();
  expect(element('qsR').value).toBe('255');
  type('qsHex', '2563e');
  expect(itemStyle().color).toBe('#ff000c');
  type('qsHex', '2563eb');
  expect(itemStyle().color).toBe('#2563eb');
});

test('a grey keeps the hue that the user moved to', async () => {
  openOnMarker('#808080');
  const { width, height } = element('qsHue').getBoundingClientRect();
  // A third along the bar is a hue of 120 degrees, green. Grey has no saturation, so the colour
  // changes only with the click in the square, near its right edge at half height: about 0, 128,
  // 0.
  await userEvent.click(element('qsHue'), { position: { x: width / 3, y: height / 2 } });
  expect(itemStyle().color).toBe('#808080');
  const square = element('qsSV').getBoundingClientRect();
  await userEvent.click(element('qsSV'), { position: { x: square.width - 1, y: square.height / 2 } });
  const [red, green, blue] = ['qsR', 'qsG', 'qsB'].map((id) => Number(element(id).value));
  expect(green).toBeGreaterThan(110);
  expect(Math.max(red, blue)).toBeLessThan(16);
});

test('only markers and clues have a pin and a size', () => {
  openObjectEditor({ type: 'line', latlngs: [] });
  element('edStyleBtn').click();
  expect(element('qsSymbolSec').hidden && element('qsIconSizeSec').hidden).toBe(true);
});
