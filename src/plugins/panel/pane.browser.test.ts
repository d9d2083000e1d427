import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { makeManifest } from '../../testing/plugins';
import { html } from '../../ui/markup';
import { Pane } from './pane';

let pane: Pane;

// The pane has to be in the document, or its fields could not take the focus. Replacing the
// children also removes the pane of the test before.
beforeEach(() => {
  const owner = { icon: () => html``, show: vi.fn(), titleChanged: vi.fn(), destroyed: vi.fn() };
  pane = new Pane({ plugin: makeManifest(), title: 'Test', icon: '' }, owner);
  document.body.replaceChildren(pane.element);
});

const find = <Found extends HTMLElement = HTMLInputElement>(selector: string): Promise<Found> =>
  vi.waitFor(() => {
    // The row may not be drawn yet. Throwing makes waitFor try again until it is there.
    const found = pane.element.querySelector<Found>(selector);
    if (!found) throw new Error(`no ${selector}`);
    return found;
  });

test('a pane that its plugin builds anew with each key leaves the cursor where it is', async () => {
  // It is its own `onChange`, so each key clears the pane while the field is in use.
  const build = (text: string): void => {
    pane.clear();
    pane.add('hint', '', { text: `${text.length} letters` });
    pane.add('text', 'name', { label: 'Name', value: text, onChange: build });
  };
  build('Hut');
  const field = await find('input');
  field.focus();
  field.setSelectionRange(1, 1);
  await userEvent.keyboard('ab');
  // The cursor stood behind the H, so two letters make "Habut" and move it from 1 to 3. Comparing
  // the element itself shows that the field was kept and not replaced by an equal one.
  expect([field.value, field.selectionStart, document.activeElement]).toEqual(['Habut', 3, field]);
  expect(pane.element.textContent).toContain('5 letters');
});

test('a pane that is built anew by a clock leaves what is half typed, until the user has submitted it', async () => {
  const onSubmit = vi.fn();
  const build = async (): Promise<void> => {
    pane.clear();
    // Leaves the pane without rows for a moment between clearing and adding.
    await Promise.resolve(); // as for an answer from the network
    pane.add('text', 'search', { onSubmit });
    pane.add('number', 'radius', { value: 5 });
  };
  await build();
  (await find('[type=text]')).focus();
  await userEvent.keyboard('hu');
  await build();
  await userEvent.keyboard('t');
  // The "t" was typed after the pane was built anew, so "hut" proves that "hu" had survived.
  await vi.waitFor(() => expect(pane.get('search')).toBe('hut'));
  await userEvent.keyboard('{Enter}');
  expect(onSubmit).toHaveBeenCalledWith('hut');
  await build();
  // Enter ended the typing, so the new row starts from its options, which hold no value.
  expect([pane.get('search'), (await find('[type=text]')).value]).toEqual(['', '']);
  const radius = await find('[type=number]');
  radius.focus();
  radius.select();
  await userEvent.keyboard('12');
  await build();
  // The user hasn't left the field, so the typed 12 stands against the 5 that the plugin gives
  // again.
  expect(pane.get('radius')).toBe(12);
});

test('a number keeps within its limits and decimals when the user leaves the field', async () => {
  const onChange = vi.fn();
  pane.add('number', 'n', { min: 0, max: 10, decimals: 1, onChange });
  const field = await find('input');
  const values = [];
  // Above the upper limit, too many decimals, below the lower limit, and empty, which counts as 0.
  for (const text of ['12.345', '3.14159', '-1', '']) {
    await userEvent.fill(field, text);
    await userEvent.keyboard('{Tab}');
    values.push([field.value, pane.get('n')]);
  }
  const read = [10, 3.1, 0, 0];
  expect(values).toEqual(read.map((value) => [String(value), value]));
  // Exactly one call for each time the field is left, and none while typing.
  expect(onChange.mock.calls.flat()).toEqual(read);
});

test('a list tells which item was chosen, by hand and by key', async () => {
  const onSelect = vi.fn();
  pane.add('list', 'l', { items: [{ label: 'A' }, { label: 'B', value: { id: 7 } }, 'C'], onSelect });
  await userEvent.click(await find('button'));
  await userEvent.keyboard('{ArrowDown}{Enter}{End}{Enter}');
  // A has no value and gives its index 0. The arrow and End only move the focus; each Enter
  // chooses.
  expect(onSelect.mock.calls.flat()).toEqual([0, { id: 7 }, 'C']);
  // C moves from index 2 to 1, so the choice has to be found by its value.
  pane.set('l', ['D', 'C']);
  await vi.waitFor(() => expect(pane.element.querySelector('[aria-selected=true]')?.textContent?.trim()).toBe('C'));
});

const png =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';

// In each line: the kind, its options, what the plugin reads at first, what it sets, and what it
// reads then. Buttons and images read as null whatever they show.
test.each([
  ['label', { value: { a: 1 } }, '{"a":1}', 5, '5'],
  ['text', { value: 3 }, '3', null, ''],
  ['number', { value: 'x' }, 0, 7, 7],
  ['select', { options: [{ value: 1, label: 'One' }, 'two'] }, '1', 'two', 'two'],
  ['check', { value: 'yes' }, false, true, true],
  ['progress', { value: 7 }, 1, 0.5, 0.5],
  ['button', { label: 'Go' }, null, 'Stop', null],
  ['image', {}, null, png, null],
])('a plugin reads and sets a row of the kind %s', (kind, options, first, set, then) => {
  pane.add(kind, 'row', options);
  expect(pane.get('row')).toBe(first);
  pane.set('row', set);
  expect(pane.get('row')).toBe(then);
});

test('an image shows pictures, and any other text as a note', async () => {
  pane.add('image', 'i', { placeholder: 'No picture yet' });
  const shown = (): unknown => pane.element.querySelector('img')?.src ?? pane.element.textContent?.trim();
  for (const [value, result] of [
    ['Offline', 'Offline'],
    [png, png],
    ['data:text/html,<script>', ''],
  ]) {
    pane.set('i', value);
    await vi.waitFor(() => expect(shown()).toBe(result));
  }
});

test('a row takes the place of the one with its id, at the end', async () => {
  pane.add('label', 'a', { value: 'old' });
  pane.add('label', 'b', { value: 'b' });
  pane.add('label', 'a', { value: 'new' });
  pane.flag('b', 'visible', false);
  // A hidden row stays in the document, so both values are found and only checkVisibility tells
  // them apart.
  const values = () => [...pane.element.querySelectorAll('.qp-value')];
  await vi.waitFor(() => expect(values().map(({ textContent }) => textContent)).toEqual(['b', 'new']));
  expect(values().map((value) => value.checkVisibility())).toEqual([false, true]);
});
