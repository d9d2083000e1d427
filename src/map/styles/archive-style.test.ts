/*
 * Checks which style an archive is given for its metadata and the user's setting, and that the
 * result is valid and reads its tiles from the archive. The stubbed fetch answers from the public
 * folder, so the style files that the app ships are tested along with the code that picks them.
 * Warnings are silenced, since falling back to the generic style reports there.
 */
import { readFileSync } from 'node:fs';
import { validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import type { StyleSpecification } from 'maplibre-gl';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Settings, settings } from '../../core/settings/settings';
import { makeVectorArchive } from '../../testing/archives';
import { buildVectorArchiveStyle } from './archive-style';

const fetchStyle = vi.fn(async (path: string) => new Response(readFileSync(`public${path}`)));

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('fetch', fetchStyle);
  vi.stubGlobal('location', { origin: 'https://app.example' });
});

const listLayers = (...ids: string[]) => ({ vector_layers: ids.map((id) => ({ id })) });
/**
 * Three known names are just enough for a schema to be recognised; this list and the next both sit
 * on that limit.
 */
const openMapTiles = listLayers('water', 'place', 'park');
const shortbread = listLayers('ocean', 'land', 'streets');
/**
 * The source has a tiles address of its own, which must give way to that of the archive.
 */
const carriedStyle = {
  version: 8,
  name: 'carried',
  sources: { any: { type: 'vector', tiles: ['https://tiles.example/{z}/{x}/{y}'] } },
  layers: [{ id: 'water', type: 'fill', source: 'any', 'source-layer': 'water' }],
};
const carried = { ...openMapTiles, style: JSON.stringify(carriedStyle) };
/**
 * It is handed over as an object, not as text like the one above. Were it simply overlooked, the
 * OpenMapTiles names beside it would lead to OSM Bright; the expected generic style shows that it
 * was read and refused.
 */
const oddStyle = { ...carriedStyle, layers: [...carriedStyle.layers, { id: 'new', type: 'hologram', source: 'any' }] };

const expectValid = (style: StyleSpecification) => expect(validateStyleMin(style)).toEqual([]);

// An undefined name stands for the generic style, which has none. In the last row the carried
// style draws only water while the data has only parcels, so it is passed over, and no style of
// the app fits either.
test.each<[string, Settings['vectorArchiveStyle'], string | undefined, object]>([
  ['its own style', 'archive', 'carried', carried],
  ['its own style', 'auto', 'carried', carried],
  ['its own style', 'osm-bright', 'OSM Bright', carried],
  ['its own style', 'generic', undefined, carried],
  ['OpenMapTiles data', 'archive', 'OSM Bright', openMapTiles],
  ['OpenMapTiles data', 'positron', 'Positron', openMapTiles],
  ['Shortbread data', 'archive', 'versatiles-eclipse', shortbread],
  ['Shortbread data', 'positron', 'versatiles-eclipse', shortbread],
  ['Shortbread data', 'generic', undefined, shortbread],
  ['the Shortbread schema without layers', 'generic', 'versatiles-eclipse', { schema: 'shortbread' }],
  ['data of no known schema', 'archive', undefined, listLayers('parcels')],
  ['data that the chosen style cannot draw', 'positron', undefined, listLayers('parcels')],
  ['a style with a layer that the renderer does not know', 'archive', undefined, { ...openMapTiles, style: oddStyle }],
  ['a style for other data', 'archive', undefined, { ...carried, ...listLayers('parcels') }],
])('an archive with %s and the setting %s is drawn as %s', async (_, setting, name, metadata) => {
  settings.vectorArchiveStyle = setting;
  const style = await buildVectorArchiveStyle(makeVectorArchive({ ...metadata }));
  expect(style.name).toBe(name);
  const vectorSources = Object.values(style.sources).filter(({ type }) => type === 'vector');
  expect(vectorSources).toEqual([expect.objectContaining({ url: 'pmtiles://a1.pmtiles' })]);
  // A tiles list left behind would still point to the server that the carried style names.
  expect(vectorSources[0]).not.toHaveProperty('tiles');
  expectValid(style);
});

// The 503 throws before anything is remembered, so the second call fetches again and gets the
// file.
test('a style file that fails to load gives the generic style now and is asked for again next time', async () => {
  const archive = makeVectorArchive(openMapTiles);
  fetchStyle.mockResolvedValueOnce(new Response('', { status: 503 }));
  expect((await buildVectorArchiveStyle(archive)).layers[0].id).toBe('archive-background');
  expect((await buildVectorArchiveStyle(archive)).name).toBe('OSM Bright');
});

// The null entry and the second roads must not spoil the result: a style with two layers of one id
// is invalid.
test('the generic style colours by name, draws roads wider and labels them along their lines', async () => {
  const style = await buildVectorArchiveStyle(
    makeVectorArchive({
      vector_layers: [
        { id: 'waterway', minzoom: 3, maxzoom: 12 },
        { id: 'roads', fields: { name: 'String' } },
        { id: 'transportation' },
        { id: 'roads' },
        { id: 'polys3d' },
        null,
      ],
    }),
  );
  const find = (id: string) => style.layers.find((layer) => layer.id === `map-${id}`);
  // The tiles end at 12 but the layer goes on to 24, drawn from the deepest tiles there are.
  expect(find('waterway-line')).toMatchObject({ minzoom: 3, maxzoom: 24, paint: { 'line-color': '#3b6fb8' } });
  expect(find('roads-line')).toMatchObject({ paint: { 'line-color': '#e2e8f0', 'line-width': 1.2 } });
  expect(find('transportation-fill')).toMatchObject({ paint: { 'fill-color': '#3a3a4a' } });
  expect(find('roads-label')).toMatchObject({ layout: { 'symbol-placement': 'line' } });
  // Only a layer whose fields include a name is labelled, and waterway lists no fields.
  expect(find('waterway-label')).toBeUndefined();
  expect(style.layers.map(({ id }) => id)).not.toContain('polys3d-fill'); // the user's areas are drawn under this name
  expectValid(style);
});
