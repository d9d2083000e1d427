import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { MapView } from '../../map/map-view';
import { activeOverlays, isOverlayOnMap } from '../../map/overlays/active-overlays';
import { setOverlayOpacity, switchOverlay } from '../../map/overlays/overlay-switch';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import '../overlay-layers'; // knows the names
import { type CustomSource, customSourcesKey } from './custom-source';
import {
  addImageryFromCatalog,
  filterImageryCatalog,
  openAddSourceDialog,
  openImageryCatalog,
  removeCustomSource,
  restoreCustomSources,
  saveCustomSource,
  start,
  toggleCustomSource,
} from './feature';
import { customSources } from './source-store';

let map: MapView;
let answers: (Response | Promise<Response>)[];
beforeEach(async () => {
  localStorage.removeItem(customSourcesKey);
  showPageFrame();
  map = await showSmallMap();
  start();
  answers = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => answers.shift() ?? new Response('', { status: 404 }));
});
afterEach(() => {
  removeSmallMap();
  localStorage.removeItem(customSourcesKey);
});

const message = () => document.getElementById('qStatusBanner')?.textContent;
const rows = (id: string) =>
  [...document.querySelectorAll(`#${id} .ui-row-label`)].map((row) => row.textContent?.trim());
const features = (...names: string[]) =>
  Response.json({
    type: 'FeatureCollection',
    numberMatched: names.length,
    features: names.map((name) => ({ type: 'Feature', properties: { name } })),
  });

function fill(kind: CustomSource['kind'], values: Record<string, string>): void {
  openAddSourceDialog(kind);
  const { elements } = document.getElementById('addSourceForm') as HTMLFormElement;
  for (const [name, value] of Object.entries(values)) (elements.namedItem(name) as HTMLInputElement).value = value;
  saveCustomSource();
}

const wfs = {
  id: 'f',
  kind: 'wfs',
  name: 'Roads',
  url: 'https://a.example/wfs?map=x',
  wfsType: 'c:roads',
  visible: true,
};
const wms = { id: 'w', kind: 'wms', name: 'Parcels', url: 'https://a.example/wms', layers: 'p', visible: true };
const store = (...list: unknown[]) => localStorage.setItem(customSourcesKey, JSON.stringify(list));

test.each([
  ['wms', { name: '  ', url: 'https://a.example' }, 'Name and URL are required'],
  ['wfs', { name: 'A', url: 'https://a.example' }, 'Feature Type is required for WFS'],
  ['wms', { name: 'A', url: 'https://a.example', service: 'wmts' }, 'Source has no URL template'],
] as const)('a %s source that can’t work is refused: %j', (kind, values, reason) => {
  fill(kind, values);
  expect(message()).toEqual(reason);
  expect(customSources()).toEqual([]);
  expect(document.querySelector('#addSourceDialog.open')).not.toBeNull();
});

test.each([
  ['https://a.example/{z}/{x}/{y}.png', { service: 'wmts', url: 'https://a.example/{z}/{x}/{y}.png' }],
  [
    'https://a.example/wms?REQUEST=GetMap&LAYERS=roads,rivers&BBOX=1,2,3,4',
    { service: 'wms', url: 'https://a.example/wms', layers: 'roads,rivers' },
  ],
])('what an address says needn’t be typed again: %s', (url, expected) => {
  fill('wms', { name: 'A', url, service: 'wms', layers: '' });
  expect(customSources()).toMatchObject([expected]);
});

test('a source is on the map once it was added, keeps its opacity and place, and is gone when removed', async () => {
  fill('wms', { name: 'Parcels', url: 'a.example/wms?request=GetCapabilities', layers: 'p', service: 'wms' });
  const [{ id }] = customSources();
  const key = `custom:${id}`;
  expect(rows('customWmsOverlays')).toEqual(['Parcels']);
  expect(map.getPaintProperty(`gl-ov-${key}`, 'raster-opacity')).toBe(0.7);
  setOverlayOpacity(key, 0);
  expect(customSources()).toMatchObject([{ url: 'https://a.example/wms', opacity: 0, visible: true }]);
  expect(settings.overlayState).toEqual({});
  expect(settings.overlayOrder).toEqual([key]);

  switchOverlay(key, false); // as the layer's row in the list of active layers does
  expect(customSources()).toMatchObject([{ visible: false }]);
  await toggleCustomSource(id, true);
  expect(overlayLayers.get(key)?.getOpacity()).toBe(0);

  answerDialog('ok');
  await removeCustomSource(id);
  expect([customSources(), settings.overlayOrder, isOverlayOnMap(key)]).toEqual([[], [], false]);
});

test('stored sources return to their places; what is damaged is left out', async () => {
  store(null, 5, { id: 'x' }, wfs, wms, { ...wms, id: 'off', visible: false });
  settings.overlayOrder = ['custom:f', 'custom:w'];
  answers = [features('Mill Road')];
  restoreCustomSources();
  await eventually(() => expect(activeOverlays().map(([key]) => key)).toEqual(['custom:f', 'custom:w']));
  expect(vi.mocked(fetch).mock.calls[0][0]).toBe(
    'https://a.example/wfs?map=x&service=WFS&version=2.0.0&request=GetFeature&typeName=c%3Aroads&outputFormat=application/json&srsName=EPSG:4326',
  );
  expect(overlayLayers.get('custom:f')).toMatchObject({
    _name: expect.toSatisfy((name) => name() === 'Roads'),
    _geoJson: { features: [{ properties: { name: 'Mill Road', stroke: '#2563eb', _popup: { name: 'Mill Road' } } }] },
  });
  localStorage.setItem(customSourcesKey, '{"a":');
  expect(customSources()).toEqual([]);
});

test('features that arrive after their source was switched off stay away', async () => {
  store(wfs);
  let arrive = (_: Response) => {};
  answers = [new Promise((resolve) => (arrive = resolve))];
  const load = toggleCustomSource('f', true);
  await toggleCustomSource('f', false);
  arrive(features('Mill Road'));
  await load;
  expect(isOverlayOnMap('custom:f')).toBe(false);
});

test('tiles that all fail are told with the reason', async () => {
  store(wms);
  vi.mocked(fetch).mockImplementation(
    async () =>
      new Response('<R><ServiceException>No such layer</ServiceException></R>', {
        headers: { 'Content-Type': 'text/xml' },
      }),
  );
  await toggleCustomSource('w', true);
  await eventually(() => expect(message()).toBe('Parcels could not be loaded here: No such layer'));

  await toggleCustomSource('w', false);
  vi.mocked(fetch).mockRejectedValue(new TypeError('Failed to fetch'));
  await toggleCustomSource('w', true);
  await eventually(() => expect(message()).toContain('doesn’t let other sites use its maps'));
});

test.each([
  [new Response('', { status: 500 }), 'WFS error: WFS 500'],
  [new Response('<html><p>Welcome'), 'WFS error: the server sent no map features'],
  [
    new Response('<o:ExceptionReport xmlns:o="o"><o:ExceptionText>No such type</o:ExceptionText></o:ExceptionReport>'),
    'WFS error: No such type',
  ],
])('a WFS that sends no features is tried again at the next start (%#)', async (answer, text) => {
  store(wfs);
  answers = [answer];
  await toggleCustomSource('f', true);
  expect(message()).toBe(text);
  expect(customSources()).toMatchObject([{ visible: true }]);
});

test.each([{ numberMatched: 3 }, { numberMatched: 'unknown', totalFeatures: 3 }, { exceededTransferLimit: true }])(
  'a WFS that sends only a part of its features says so: %j',
  async (total) => {
    store(wfs);
    answers = [Response.json({ ...total, features: [{ properties: {} }, { properties: {} }] })];
    await toggleCustomSource('f', true);
    expect(message()).toBe('Roads: the map shows only the first 2, others are missing');
  },
);

test('the features of a WFS appear by themselves once its server can be reached', async () => {
  store(wfs);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  answers = [new Response('', { status: 503 }), features('Mill Road')];
  await toggleCustomSource('f', true);
  expect([message(), isOverlayOnMap('custom:f')]).toEqual(['WFS error: WFS 503', false]);
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  await eventually(() => expect(isOverlayOnMap('custom:f')).toBe(true));
});

test('imagery is found in the catalogue, the best first, and added once', async () => {
  const list = [
    { id: 'b', type: 'tms', country_code: 'de', template: 'https://b.example/{zoom}/{x}/{-y}' },
    {
      id: 'a',
      name: 'Old map',
      type: 'wms',
      default: true,
      template: 'https://a.example/w?map=1&LAYERS=old&Format=image/jpeg',
    },
    { id: 'c', name: 'Air', type: 'wmts', best: true },
    ...Array.from({ length: 398 }, (_, number) => ({ id: `n${number}`, name: 'Z', type: 'tms', template: '' })),
  ];
  answers = [new Response('', { status: 500 }), Response.json(list)];
  const status = () => document.getElementById('imageryStatus')?.textContent;
  await openImageryCatalog();
  expect(status()).toBe('Could not load catalog: imagery.json HTTP 500');
  await openImageryCatalog();
  expect(rows('imageryList').slice(0, 3)).toEqual(['Air', 'Old map', 'b']);
  expect(rows('imageryList')).toHaveLength(400);
  expect(document.querySelector('#imageryList .ui-empty')?.textContent).toBe('1 more — refine filters to see them');

  addImageryFromCatalog(0);
  expect(message()).toBe('Source type not supported: wmts');
  addImageryFromCatalog(1);
  addImageryFromCatalog(2);
  addImageryFromCatalog(3);
  expect(message()).toBe('Source has no URL template');
  expect(customSources()).toMatchObject([
    { name: 'Old map', url: 'https://a.example/w?map=1', layers: 'old', format: 'image/jpeg' },
    { name: 'b', service: 'wmts', url: 'https://b.example/{z}/{x}/{-y}' },
  ]);
  expect(map.getStyle().sources[`gl-ov-custom:${customSources()[1].id}`]).toMatchObject({
    tiles: ['https://b.example/{z}/{x}/{y}'],
    scheme: 'tms',
  });
  expect(document.querySelectorAll('#imageryList [aria-disabled=true]')).toHaveLength(2);

  (document.getElementById('imagerySearch') as HTMLInputElement).value = 'DE';
  filterImageryCatalog();
  expect(rows('imageryList')).toEqual(['b']);
});
