import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { MapView } from '../../map/map-view';
import { activeOverlays, isOverlayOnMap } from '../../map/overlays/active-overlays';
import { setOverlayOpacity, switchOverlay } from '../../map/overlays/overlay-switch';
import { preferredName } from '../../map/renderer/label-language';
import { registeredArchives } from '../../map/renderer/registered-archives';
import { makeArchiveRecord } from '../../testing/archives';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { openPanel } from '../../ui/sheets';
import { initOverlayLayers } from '../overlay-layers';
import { addStackLayerFromSelect, refreshLayersPanel, stackMove } from './feature';

let map: MapView;
beforeEach(async () => {
  showPageFrame();
  map = await showSmallMap();
  for (const name of ['openSeaMap', 'openSnowMap', 'blm', 'fema', 'noaaWeather'] as const)
    services[name] = 'test-tiles://tiles';
  initOverlayLayers();
  openPanel('layersPanel');
  refreshLayersPanel();
});
afterEach(removeSmallMap);

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim());
const listed = () => texts('.active-layer-name');
const drawn = () => map.getLayersOrder().filter((id) => id.startsWith('gl-ov-'));
const press = (key: string) => document.querySelector<HTMLElement>(`[data-layer=${key}]`)?.click();
const button = (row: number, title: string) =>
  document.querySelectorAll('.active-layer')[row]?.querySelector(`[title="${title}"]`) as HTMLButtonElement;

test('the last overlay that was switched on is in front, on the map and in the list, and both are reordered', () => {
  for (const key of ['openseamap', 'publiclands', 'snowPistes']) press(key);
  expect(listed()).toEqual(['Ski pistes', 'Public Lands (BLM)', 'OpenSeaMap']);
  expect(drawn()).toEqual(['gl-ov-openseamap', 'gl-ov-publiclands', 'gl-ov-snowPistes']);
  expect([button(0, 'Move toward front').disabled, button(2, 'Move toward back').disabled]).toEqual([true, true]);

  const up = button(1, 'Move toward front');
  up.focus();
  up.click();
  expect(listed()).toEqual(['Public Lands (BLM)', 'Ski pistes', 'OpenSeaMap']);
  expect(drawn()).toEqual(['gl-ov-openseamap', 'gl-ov-snowPistes', 'gl-ov-publiclands']);
  expect(document.activeElement).toBe(button(0, 'Move toward back'));

  press('snowPistes');
  expect(listed()).toEqual(['Public Lands (BLM)', 'OpenSeaMap']);
  expect(settings.overlayOrder).toEqual(['openseamap', 'publiclands']);
  expect(settings.overlayState.snowPistes).toEqual({ on: false });
});

test('an overlay that can’t be shown at the moment keeps its place when others change theirs', () => {
  for (const key of ['openseamap', 'smoke', 'snowPistes']) switchOverlay(key, true);
  overlayLayers.get('smoke')?.remove();
  stackMove('snowPistes', -1);
  expect(settings.overlayOrder).toEqual(['snowPistes', 'smoke', 'openseamap']);
  expect(activeOverlays().map(([key]) => key)).toEqual(['snowPistes', 'openseamap']);
});

test.each([
  ['40', 0.4],
  [150, 1],
  ['much', 0],
])('opacity %j becomes %d', (percent, opacity) => {
  switchOverlay('snowPistes', true);
  setOverlayOpacity('snowPistes', percent);
  expect(settings.overlayState.snowPistes).toEqual({ on: true, opacity });
  expect(map.getPaintProperty('gl-ov-snowPistes', 'raster-opacity')).toBe(opacity);
  expect(texts('.active-layer output')).toEqual([`${opacity * 100}%`]);
});

test('an overlay that has nothing to show so far out says so when it is switched on', async () => {
  const message = () => document.getElementById('qStatusBanner')?.textContent;
  map.jumpTo({ zoom: 14 });
  await addStackLayerFromSelect('femaFlood');
  expect(message()).toBeUndefined();
  map.jumpTo({ zoom: 12 });
  await addStackLayerFromSelect('femaFlood');
  expect(message()).toBe('Zoom in to see Flood zones (FEMA)');
});

test('without a network the live overlays aren’t offered', () => {
  expect(texts('#overlayCatalog button')).toContainEqual(expect.stringMatching(/^Weather radar \(NEXRAD\)\s+Online$/));
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  refreshLayersPanel();
  const offered = texts('#overlayCatalog button').join();
  expect(offered).toContain('OpenSeaMap');
  expect(offered).not.toContain('Weather radar');
});

test('a basemap is laid over the basemap with its saved opacity, at first so that both can be seen', async () => {
  await addStackLayerFromSelect('base:topo');
  expect(map.getPaintProperty('gl-ov-base:topo', 'raster-opacity')).toBe(0.7);
  expect(listed()).toEqual([]);
  setOverlayOpacity('base:topo', 40);
  switchOverlay('base:topo', false);
  await addStackLayerFromSelect('base:topo');
  expect(map.getPaintProperty('gl-ov-base:topo', 'raster-opacity')).toBe(0.4);
  await addStackLayerFromSelect('base:vector:vt-eclipse');
  expect(isOverlayOnMap('base:vector:vt-eclipse')).toBe(false);
});

test('a saved vector map is laid over the basemap without its background, with names in the user’s language', async () => {
  registeredArchives().set('a1', {
    id: 'a1',
    record: makeArchiveRecord({ id: 'a1', tileType: 1 }),
    tileUrl: 'test-tiles://a1',
    isVector: true,
    metadata: { vector_layers: [{ id: 'roads', fields: { name: 'String' } }] },
  });
  await addStackLayerFromSelect('archive:a1');
  const idOf = (part: string) => `gl-ov-archive:a1-map-roads-${part}`;
  expect(drawn()).toEqual(['fill', 'line', 'circle', 'label'].map(idOf));
  expect(map.getLayoutProperty(idOf('label'), 'text-field')).toEqual(preferredName());
});

test('a saved map that can’t be read is refused with a message and changes nothing', async () => {
  await addStackLayerFromSelect('archive:gone');
  await eventually(() => expect(document.body.textContent).toContain('Could not load that map as an overlay'));
  expect([settings.overlayState, settings.overlayOrder]).toEqual([{}, undefined]);
});
