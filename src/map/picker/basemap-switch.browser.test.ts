import { addProtocol } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { offlineArchives } from '../../archives/archive-list';
import { mountArchive } from '../../archives/archive-reader';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { makeArchiveRecord } from '../../testing/archives';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { defaultBaseKey } from '../basemaps/basemap-table';
import { baseLayers, currentBaseKey, currentBaseLayer, lastOnlineBaseKey } from '../basemaps/layer-catalogue';
import { currentViewMode } from '../camera/view-mode';
import type { MapView } from '../map-view';
import { noteFailedTile, retryFailedTiles } from '../renderer/failed-tiles';
import { reloadMapStyle, setStyleAndWait } from '../styles/style-reload';
import { changeBaseLayer, lastBaseSwitchError, makeBaseCurrent } from './basemap-switch';
import { toggle3D } from './view-mode-switch';

vi.mock(import('../../archives/archive-reader'), { spy: true });

let map: MapView;
beforeEach(async () => {
  map = await showSmallMap();
  settings.baseLayer = 'osm';
});
afterEach(() => {
  removeSmallMap();
  document.getElementById('qStatusBanner')?.remove();
});

const toast = () => document.getElementById('qStatusBanner')?.textContent;
const tiles = () => map.getStyle().sources.baseRaster;
const isOnMap = (key: string) => baseLayers.get(key)?._onMap;

const alps = makeArchiveRecord({ id: 'alps', tileType: 2, fileName: 'alps.pmtiles' });
const andes = { ...alps, id: 'andes', fileName: 'andes.pmtiles', minLat: -34, maxLat: -33, minLon: -71, maxLon: -70 };

/** Archives that are opened when the test says so. */
function saveMaps() {
  const opening = new Map<string, { open(): void; fail(error: Error): void }>();
  offlineArchives().push(alps, andes);
  vi.mocked(mountArchive).mockImplementation(
    (id) =>
      new Promise((resolve, reject) => {
        const record = id === 'alps' ? alps : andes;
        const archive = { record, tileUrl: `test-tiles://${id}` } as Awaited<ReturnType<typeof mountArchive>>;
        opening.set(id, { open: () => resolve(archive), fail: reject });
      }),
  );
  return opening;
}

test('a switch keeps the place, stores the basemap and remembers the online one before it', async () => {
  map.jumpTo({ center: [7, 45], zoom: 9, bearing: 30 });
  await changeBaseLayer('topo');
  expect(tiles()).toMatchObject({ tiles: [expect.stringContaining('test-tiles://')], maxzoom: 16 });
  expect([map.getCenter().lng, map.getZoom(), map.getBearing()]).toEqual([7, 9, 30]);
  expect([settings.baseLayer, lastOnlineBaseKey(), isOnMap('osm'), isOnMap('topo')]).toEqual([
    'topo',
    'osm',
    false,
    true,
  ]);
});

test('of two switches the later one wins, also when the first archive opens last', async () => {
  const maps = saveMaps();
  const switches = [changeBaseLayer('archive:alps'), changeBaseLayer('archive:andes')];
  maps.get('andes')?.open();
  await switches[1];
  maps.get('alps')?.open();
  await Promise.all(switches);
  expect(tiles()).toMatchObject({ url: 'test-tiles://andes' });
  expect(map.getCenter().lat).toBeCloseTo(-33.5, 1);
  expect([settings.baseLayer, isOnMap('osm')]).toEqual(['archive:andes', false]);
});

test('a map that can’t be opened leaves the last one shown, with the archive’s own message', async () => {
  const maps = saveMaps();
  const switches = [changeBaseLayer('archive:alps'), changeBaseLayer('archive:andes')];
  const error = Object.assign(new Error('“Andes” has lost its map file.'), { quarlStorageOwn: true });
  maps.get('andes')?.fail(error);
  await switches[1];
  expect(toast()).toBe(error.message);
  expect(lastBaseSwitchError()).toBe(error);
  expect([currentBaseKey(), settings.baseLayer, isOnMap('osm')]).toEqual(['osm', 'osm', true]);
  expect(currentBaseLayer()).toBe(baseLayers.get('osm'));
  expect(map.getCenter().lat).toBeCloseTo(46.5);
});

test('a saved map leaves a view that it covers, and else shows its area at a zoom that it has', async () => {
  vi.mocked(mountArchive).mockResolvedValue({ record: alps, tileUrl: 'test-tiles://alps' } as never);
  offlineArchives().push({ ...alps, minZoom: 12 });
  map.jumpTo({ center: [7.9, 45.9], zoom: 13 });
  await changeBaseLayer('archive:alps');
  expect([map.getCenter().lng, map.getZoom()]).toEqual([7.9, 13]);
  await changeBaseLayer('osm');
  map.jumpTo({ zoom: 3 });
  await changeBaseLayer('archive:alps');
  expect([map.getCenter().lng, map.getZoom()]).toEqual([expect.closeTo(7.5), 12]);
});

test('the basemap of the last run, when it can’t be opened, gives way to the usual one and stays the stored one', async () => {
  vi.mocked(mountArchive).mockRejectedValue(new Error('unreadable'));
  offlineArchives().push(alps);
  for (const [id, stored] of [
    ['alps', 'archive:alps'],
    ['gone', defaultBaseKey],
  ]) {
    const key = `archive:${id}`;
    makeBaseCurrent(key);
    settings.baseLayer = key;
    await changeBaseLayer(key);
    expect([currentBaseKey(), settings.baseLayer]).toEqual([defaultBaseKey, stored]);
    expect(toast()).toMatch(/could not be opened\. VersaTiles Eclipse is shown instead\.$/);
  }
});

test('a style that can’t be loaded leaves the map as it was', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }));
  await changeBaseLayer('vector:vt-eclipse');
  expect(toast()).toBe('Basemap unavailable — kept previous layer');
  expect([currentBaseKey(), settings.baseLayer, tiles()?.type]).toEqual(['osm', 'osm', 'raster']);
});

test('a style that can’t be loaded is not taken for the one on the map when the view changes meanwhile', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }));
  await Promise.all([changeBaseLayer('vector:vt-eclipse'), toggle3D()]);
  expect([currentBaseKey(), settings.baseLayer, tiles()?.type, currentViewMode()]).toEqual([
    'osm',
    'osm',
    'raster',
    'flat',
  ]);
});

test('a basemap none of whose tiles load says so, one with tiles says nothing', async () => {
  await changeBaseLayer('topo');
  await map.once('idle');
  expect(toast()).toBeUndefined();

  vi.spyOn(console, 'error').mockImplementation(() => {});
  addProtocol('test-failure', async () => {
    throw new Error('no network');
  });
  services.openStreetMap = 'test-failure://tiles';
  map.on('error', noteFailedTile);
  await changeBaseLayer('osm');
  await eventually(() => expect(toast()).toContain('OpenStreetMap could not be loaded here.'));
  retryFailedTiles();
  await map.once('idle'); // the renderer goes on drawing
});

test('without the provider’s key the basemap stays', async () => {
  const switching = changeBaseLayer('bingAerial');
  const backdrop = () => document.querySelector<HTMLElement>('.q-dlg-backdrop.open');
  await eventually(() => expect(backdrop()).not.toBeNull());
  backdrop()?.click();
  await switching;
  expect([currentBaseKey(), tiles()?.type]).toEqual(['osm', 'raster']);
});

test('setting a style always ends: when it equals the one on the map, is refused, or is replaced', async () => {
  const style = map.getStyle();
  expect(await setStyleAndWait(map, style)).toBe(true);
  const replaced = setStyleAndWait(map, style);
  expect(await setStyleAndWait(map, style)).toBe(true);
  expect(await replaced).toBe(false);
  const unknownLayer = [{ id: 'x', type: 'cloud' }] as never;
  await expect(setStyleAndWait(map, { ...style, layers: unknownLayer })).rejects.toThrow('layers[0]');
});

test('moving the map while a style loads isn’t undone', async () => {
  const reload = reloadMapStyle('topo');
  map.jumpTo({ center: [3, 3] });
  await reload;
  expect(map.getCenter().lng).toBe(3);
});
