/*
 * Checks what a download would fetch for a given basemap, or the reason why it is refused, without
 * a map or a network. Requests are answered from a table of addresses that each test fills, and an
 * address not in it gets a 404. The basemap is chosen through the shared list of layers, which is
 * set up anew before each test. Vector basemaps are therefore described from their fetched style
 * and TileJSON, not from a map on the screen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { offlineArchives } from '../../archives/archive-list';
import { services } from '../../core/services';
import { initBaseLayers, setCurrentBase } from '../../map/basemaps/layer-catalogue';
import { setCurrentMap } from '../../map/map-view';
import { makeArchiveRecord } from '../../testing/archives';
import { type DownloadSource, describeVectorSource, resolveDownloadSource } from './download-source';

const area = { minLat: 45, minLon: 7, maxLat: 46, maxLon: 8 };
const tiles = 'https://tiles.test/{z}/{x}/{y}';

const style = {
  version: 8,
  sources: {
    notes: { type: 'geojson', data: { type: 'FeatureCollection', features: [] } },
    world: { type: 'vector', url: 'https://tiles.test/planet', attribution: '© Mappers' },
  },
  layers: [
    { id: 'sea', type: 'fill', source: 'world', 'source-layer': 'water' },
    { id: 'lake', type: 'fill', source: 'world', 'source-layer': 'water' },
    { id: 'path', type: 'line', source: 'world', 'source-layer': 'roads' },
    { id: 'note', type: 'circle', source: 'notes' },
  ],
};

const answers = new Map<string, unknown>();
beforeEach(() => {
  initBaseLayers();
  answers.clear();
  vi.stubGlobal('fetch', async (url: string) =>
    answers.has(url) ? Response.json(answers.get(url)) : new Response('', { status: 404 }),
  );
});
afterEach(() => setCurrentMap(null));

// The zooms asked for are clipped to the source: 3–19 becomes 3–17 and 19–20 becomes 17–17 on a
// raster basemap that ends at 17, while 2–16 becomes 2–14 on a vector one.
test.each<[string, string, [number, number], Partial<Extract<DownloadSource, { ok: true }>>]>([
  ['a raster basemap ends at its own highest zoom', 'cyclosm', [3, 19], { dlTileType: 2, maxZ: 17, isVector: false }],
  ['a lowest zoom above it becomes the highest', 'cyclosm', [19, 20], { minZ: 17, maxZ: 17 }],
  ['a lower zoom is kept', 'cyclosm', [0, 9], { maxZ: 9, layerName: 'CyclOSM' }],
  [
    'tiles of the world map come from its service',
    'vector:vt-shadow',
    [2, 16],
    {
      urlTpl: tiles,
      dlTileType: 1,
      maxZ: 14,
      isVector: true,
      dlExtraMeta: expect.objectContaining({ schema: 'shortbread', bounds: [7, 45, 8, 46], minzoom: 2, maxzoom: 14 }),
    },
  ],
])('%s', async (_what, key, zooms, expected) => {
  services.shortbreadTiles = tiles;
  answers.set('/styles/versatiles-shadow.json', {
    ...style,
    sources: { 'versatiles-shortbread': { type: 'vector', tiles: ['quarl-shortbread://{z}/{x}/{y}'], maxzoom: 14 } },
  });
  // A saved map stands for the basemap that it was made from.
  offlineArchives().push(makeArchiveRecord({ id: 'a', sourceMeta: { sourceKey: key } }));
  // The current key is the archive's, not that of its basemap, so describeVectorSource fetches the
  // style instead of asking the map for it.
  setCurrentBase('archive:a');
  expect(await resolveDownloadSource(area, ...zooms)).toMatchObject({ ok: true, srcKey: key, ...expected });
});

test.each([
  ['googleHybrid', 'Google imagery streams online only.'],
  ['mapboxOutdoors', 'is shown with your own key and streams online only.'],
  ['vector:vt-eclipse', 'Vector source not ready'],
])('%s can’t be saved, and the reason is told', async (key, reason) => {
  // Here the vector basemap is itself the current one, and with no map there is no style to read,
  // so its source counts as not ready.
  setCurrentBase(key);
  expect(await resolveDownloadSource(area, 0, 9)).toEqual({ ok: false, reason: expect.stringContaining(reason) });
});

test('the layers of a vector source are those of its TileJSON, else those that the style draws', async () => {
  answers.set('/styles/ofm-bright.json', style);
  // The style's source has only a link to this document, so the tile address and the top zoom of
  // 12 must come from it.
  const document = { tiles: [tiles], maxzoom: 12, vector_layers: [{ id: 'peaks', fields: {} }] };
  answers.set('https://tiles.test/planet', document);
  const source = { urlTemplate: tiles, maxzoom: 12, attribution: '© Mappers', schema: undefined };
  expect(await describeVectorSource('vector:ofm-bright')).toEqual({ ...source, vectorLayers: document.vector_layers });
  answers.set('https://tiles.test/planet', { tiles: [tiles], maxzoom: 12 });
  // Two layers draw "water", which is listed once; "note" belongs to another source and is left
  // out.
  expect((await describeVectorSource('vector:ofm-bright'))?.vectorLayers).toEqual([
    { id: 'water', fields: {} },
    { id: 'roads', fields: {} },
  ]);
  // No style is stored for this key, so the request fails and the result is undefined instead of
  // an error.
  expect(await describeVectorSource('vector:ofm-dark')).toBeUndefined();
});
