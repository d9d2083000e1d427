import { beforeAll, expect, test } from 'vitest';
import { glyphs } from './icon-glyphs';
import { appIcons, layerIcons } from './icon-names';
import { getLayerThumbnail, iconSpan, loadGlyphs, renderIconSvg } from './icons';
import { pluginGlyphs } from './plugin-icon-glyphs';
import { pluginIconAliases, pluginIcons } from './plugin-icon-names';
import { pluginIconSvg } from './plugin-icons';

// Without the shapes, `renderIconSvg` returns only the glyph's name in `data-glyph`, and two
// glyphs of the same shape would pass as different.
beforeAll(loadGlyphs);

test('every name has a drawn glyph', () => {
  const missing = [...appIcons, ...layerIcons].filter(([, glyph]) => !glyphs[glyph]);
  // A plugin's icon may use a glyph from either set.
  const missingForPlugins = [...pluginIcons].filter(([, glyph]) => !pluginGlyphs[glyph] && !glyphs[glyph]);
  expect([...missing, ...missingForPlugins]).toEqual([]);
  expect([...pluginIconAliases.values()].filter((name) => !appIcons.has(name))).toEqual([]);
});

test('only the names that mean the same share a glyph', () => {
  const names = new Map<string, string[]>();
  // The drawn markup is the key, so names fall into one group whenever they look the same,
  // whichever glyph they name.
  for (const [name] of appIcons) names.set(renderIconSvg(name), [...(names.get(renderIconSvg(name)) ?? []), name]);
  const shared = [...names.values()].filter((group) => group.length > 1).map((group) => group.sort().join(' '));
  expect(shared.sort()).toEqual([
    'assignment-area cm_polygon polygon',
    'assignment-line cm_line line',
    'bearing perm_compass tb_sight',
    'br_drop_marker cm_marker marker',
    'br_locate perm_geo',
    'br_locate_heading tb_heading',
    'clue warning',
    'cm_copy copy',
    'cm_measure distance measure',
    'cm_navigate tb_route track',
    'cm_point_info info point_info',
    'download offline_tiles',
    'folder map_items',
    'highlight tb_draw',
    'mic perm_mic',
    'perm_camera photo',
  ]);
});

// `constructor` and `__proto__` exist on every plain object, so a lookup there would find
// something that is no icon.
test.each(['no such icon', 'constructor', '__proto__', ''])('the unknown name "%s" gets a stand-in', (name) => {
  expect(renderIconSvg(name)).toBe(renderIconSvg('marker'));
  expect(pluginIconSvg(name)).toBe(renderIconSvg('extension'));
  expect(getLayerThumbnail(name)).toBeUndefined();
});

test.each([
  ['download', 'export'],
  ['groups', 'team'],
  ['trending_up', 'profile'],
  ['search', 'search'],
  ['tb_avgwp', 'tb_avgwp'],
])('a plugin that asks for %s gets the icon %s of the app', (name, appName) => {
  expect(pluginIconSvg(name, 24)).toBe(renderIconSvg(appName, 24));
});

test('the thumbnail of a layer key wins over its glyph, and its label cannot leave the attribute', () => {
  const markup = iconSpan('terrain', '" onerror="alert(1)');
  expect(markup).toContain('src="/icons/layers/base/voyager.webp"');
  expect(markup).toContain('alt="&quot; onerror=&quot;alert(1)"');
  // "search" has no picture, so it is drawn as a glyph, and the size applies; an image gets none
  // in its markup.
  expect(iconSpan('search', '', 32)).toContain('width="32" height="32"');
});
