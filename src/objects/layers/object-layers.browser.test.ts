import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import * as hooks from '../../map/map-hooks';
import type { MapView } from '../../map/map-view';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import type { MapObject } from '../store/map-object';
import { announceChange, createMapObject, replaceObjects } from '../store/object-store';
import { applyLabelVisibility } from './item-labels';
import { findMarkersAt } from './item-sources';
import { clearMarkerPreview, showMarkerPreview, updateMarkerPreview } from './marker-preview';
import { drawObjectsFrom, syncObjectLayers } from './object-layers';
import { ensurePinImages, installMissingImageResolver } from './pin-images';

let map: MapView;

beforeEach(async () => {
  hooks.installMissingImageResolver.connect(installMissingImageResolver);
  hooks.ensurePinImages.connect(ensurePinImages);
  hooks.syncObjectLayers.connect(syncObjectLayers);
  map = await showSmallMap();
});

afterEach(removeSmallMap);

const latlng = { lat: 46.5, lng: 8 };
function add(fields: Partial<MapObject>): MapObject {
  const item = createMapObject({ type: 'marker', latlng, ...fields });
  announceChange('soon');
  return item;
}

const drawnNames = (...layers: string[]): string[] =>
  map
    .queryRenderedFeatures({ layers: layers.filter((id) => map.getLayer(id)) })
    .map(({ properties }) => properties.name);

test('items are drawn, changed in place, taken away, and back after a change of the style', async () => {
  const pin = add({ name: 'Pin', pinIcon: 'flag' });
  const line = add({
    name: 'Way',
    type: 'line',
    latlngs: [
      { lat: 46.5, lng: 7.95 },
      { lat: 46.5, lng: 8.05 },
    ],
  });
  syncObjectLayers();
  await eventually(() => expect(drawnNames('markers3d-pins', 'lines3d')).toEqual(['Pin', 'Way']));

  const source = map.getSource<GeoJSONSource>('markers3d') as GeoJSONSource;
  const update = vi.spyOn(source, 'updateData');
  for (const point of line.latlngs ?? []) point.lat = 10;
  syncObjectLayers();
  await eventually(() => expect(drawnNames('lines3d')).toEqual([]));
  expect(update).not.toHaveBeenCalled();

  Object.assign(pin, { name: 'Camp' });
  add({ name: 'Dot' });
  syncObjectLayers();
  await eventually(() => expect(drawnNames('markers3d-pins', 'markers3d-pts').sort()).toEqual(['Camp', 'Dot']));
  replaceObjects([pin]);
  syncObjectLayers();
  await eventually(() => expect(drawnNames('markers3d-pts')).toEqual([]));

  map.setStyle({ version: 8, sources: {}, layers: [] }, { diff: false });
  syncObjectLayers(); // refused until the style is there
  await eventually(() => expect(drawnNames('markers3d-pins')).toEqual(['Camp']));
});

test('a marker can be tapped from the moment it is handed to the renderer', () => {
  const pin = add({ name: 'Pin', pinIcon: 'flag' });
  add({ latlng: { lat: 46.5, lng: 8.05 } });
  syncObjectLayers();
  expect(drawnNames('markers3d-pins')).toEqual([]);
  const { x, y } = map.project([latlng.lng, latlng.lat]);
  const found = (right: number, down: number) => findMarkersAt({ x: x + right, y: y + down }, 5);
  expect([found(0, -20), found(0, 20), found(20, 0)]).toEqual([[String(pin.id)], [], []]);
});

test('many changes give one redraw, a change of the user shows in the next frame', async () => {
  await drawObjectsFrom(Promise.resolve());
  const redraw = vi.spyOn(map, 'getLayer');
  for (let count = 0; count < 10; count++) announceChange('soon');
  expect(redraw).not.toHaveBeenCalled();
  await eventually(() => expect(redraw).toHaveBeenCalledOnce());
  announceChange('now');
  announceChange('now');
  await new Promise(requestAnimationFrame);
  expect(redraw).toHaveBeenCalledTimes(2);
});

test('a pin without a picture and a photo that is none are drawn as a plain pin', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  add({ name: 'Lost', pinIcon: 'nonesuch' });
  add({ name: 'Torn', photo: 'data:image/png;base64,aaaa' });
  syncObjectLayers();
  await eventually(() => expect(drawnNames('markers3d-pins').sort()).toEqual(['Lost', 'Torn']));
  const { data } = map.getImage('pin-nonesuch') as { data: { width: number; height: number; data: Uint8Array } };
  const colorAt = (x: number, y: number) => [...data.data.slice((y * data.width + x) * 4).slice(0, 3)];
  expect([data.width, data.height]).toEqual([144, 176]);
  expect(colorAt(72, 68)).toEqual([255, 255, 255]);
  expect(colorAt(72, 110)).toEqual([0xef, 0x44, 0x44]);
});

test('names disappear at once when labels are switched off', () => {
  add({});
  syncObjectLayers();
  expect(map.getLayoutProperty('markers3d-labels', 'text-field')).toEqual(['get', 'name']);
  settings.showLabels = false;
  applyLabelVisibility();
  expect(map.getLayoutProperty('markers3d-labels', 'text-field')).toBe('');
  settings.showLabels = true;
});

test('the preview of a marker follows its style and lies above lines', async () => {
  const previewed = () =>
    map
      .queryRenderedFeatures({ layers: ['marker-preview-pins', 'marker-preview-tip'] })
      .map(({ layer, properties }) => [layer.id, properties.pinImg]);
  showMarkerPreview({ latlng, type: 'marker', color: '#22c55e', pinIcon: null, iconSize: 1 });
  syncObjectLayers();
  await eventually(() => expect(previewed()).toEqual([['marker-preview-pins', 'pin-pt_dot_c_22c55e']]));
  updateMarkerPreview({ pinIcon: 'camp' });
  await eventually(() =>
    expect(previewed()).toEqual([
      ['marker-preview-pins', 'pin-camp'],
      ['marker-preview-tip', 'pin-camp'],
    ]),
  );
  const move = vi.spyOn(map, 'moveLayer');
  updateMarkerPreview({ latlng: { lat: 46.51, lng: 8 } });
  expect(move).not.toHaveBeenCalled();
  const order = map.getLayersOrder();
  expect(order.indexOf('marker-preview-tip')).toBeGreaterThan(order.indexOf('lines3d'));
  clearMarkerPreview();
  await eventually(() => expect(previewed()).toEqual([]));
});
