/*
 * Checks the palette's search by letters and the place of plugin rows, on the list that is built
 * from the real menu entries with empty actions behind them.
 */
import { expect, test } from 'vitest';
import { addPageActions } from '../ui/page-actions';
import { buildPaletteActions, matchesQuery } from './command-palette';
import { menuEntries } from './menu-entries';
import { pluginLaunchers } from './palette-hooks';

addPageActions(Object.fromEntries(Object.values(menuEntries()).map(({ call: [action] }) => [action, () => {}])));

const labels = () => buildPaletteActions().map(({ label }) => label);

test.each([
  ['gpx', ['Export GPX']],
  ['ml', ['Map Layers', 'Map Data (offline)', 'Center on my location', 'Import file', 'Export KML']],
  ['lm', ['Cycle night mode']],
  ['map', ['Map Layers', 'Map Items', 'Saved Maps', 'Map Data (offline)']],
])('"%s" finds the tools that have its letters in this order', (query, found) => {
  // For "ml", "Center on my location" matches through the m of "my" and the l of "location".
  expect(labels().filter((label) => matchesQuery(label.toLowerCase(), query))).toEqual(found);
});

test('the tools of the running plugins stand between the plugins and the team', () => {
  expect(labels()).toHaveLength(36);
  // "Plugins" has index 29, so the launcher comes in at 30.
  pluginLaunchers.connect(() => [{ label: 'Tide table', run() {} }]);
  expect(labels().slice(29, 32)).toEqual(['Plugins', 'Tide table', 'Team Sync']);
});
