/*
 * Checks which toolbar entries exist once their page actions are registered, and which button is
 * marked for a drawing mode. The order matters: the first test starts with no actions and then
 * adds them, and the table below needs the ones it added.
 */
import { expect, test } from 'vitest';
import { addPageActions } from '../../ui/page-actions';
import { armedToolbarItem, flattenToolbarItems, toolbarGroups } from './toolbar-items';

const names = ['startAdd', 'measureDistance', 'measureArea', 'startRoutePlan', 'toggleCircularScale'];

test('tools come with their features, and a group with its first tool', () => {
  expect(toolbarGroups().flat()).toEqual([]);
  addPageActions(Object.fromEntries(names.map((name) => [name, () => {}])));
  expect(
    toolbarGroups()
      .flat()
      .map(({ id }) => id),
  ).toEqual(['marker', 'line', 'polygon', 'route', 'shapes', 'measure', 'bearings', 'field', 'sar']);
  expect(flattenToolbarItems().map(({ id }) => id)).toContain('circscale');
  expect(flattenToolbarItems().map(({ id }) => id)).not.toContain('photo');
});

test.each([
  [null, undefined],
  ['line', 'line'],
  ['assignment-line', 'sar'],
  ['measure-dist', 'measure'],
  ['range', 'shapes'], // a sector too is drawn in this mode
  ['navigate-pick', undefined], // no such feature here
])('the tool %s marks the button %s', (mode, button) => {
  expect(armedToolbarItem(mode)).toBe(button);
});
