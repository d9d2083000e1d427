/*
 * Checks the table for slips that its types let through: a lost or doubled basemap, a provider
 * without any, a path that lacks a placeholder, and lookups with ids that aren't in it.
 */
import { expect, test } from 'vitest';
import { getKeyedBaseProvider, keyedBasemaps, keyedTileTemplate, mapKeyProviders } from './provider-table';

test('every provider has basemaps, and every template takes the key and the tile’s place', () => {
  // Adding a provider or basemap means changing these numbers. A doubled id shows here, since the
  // Map would keep just one of the two.
  expect([mapKeyProviders.length, keyedBasemaps.size]).toEqual([11, 54]);
  expect(new Set([...keyedBasemaps.values()].map(({ provider }) => provider)).size).toBe(11);
  for (const { source } of keyedBasemaps.values()) {
    if ('url' in source) expect(source.url).toMatch(/^\/(?=.*\{z\}\/\{x\}\/\{y\}).*=\{key\}/);
  }
});

test.each([
  ['googleHybrid', 'google', 'quarl-google://hybrid/{z}/{x}/{y}'],
  ['osRoad', 'os', 'quarl-keyed://osRoad/{z}/{x}/{y}'],
  ['osm', '', ''],
  ['constructor', '', ''],
])('basemap %s needs the key of “%s”', (id, provider, template) => {
  expect([getKeyedBaseProvider(id), keyedTileTemplate(id)]).toEqual([provider, template]);
});
