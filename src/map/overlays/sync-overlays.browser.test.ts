/*
 * Puts overlays on a real small map and reads back the renderer's layers, sources and paint
 * values. Layers are registered and wired first, so `addTo` and `remove` redraw by themselves;
 * changes made directly to the order, the features or an address are followed by a call of
 * `syncOverlays`. The map is built anew for each test.
 */
import type { FeatureCollection } from 'geojson';
import { type GeoJSONSource, Map as RendererMap } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { overlayLayers } from '../basemaps/layer-catalogue';
import { createGeoJsonOverlay, createTileLayer, type GeoJsonOverlay, type TileLayer } from '../basemaps/layer-objects';
import { addStyleLayer } from '../drawing/drawing-layers';
import { floors } from '../drawing/floors';
import type { MapView } from '../map-view';
import { changeBaseLayer } from '../picker/basemap-switch';
import { syncOverlays, wireLayerSync } from './sync-overlays';

let map: MapView;
// The invisible `polys3d-fill` stands for the map items: it has to stay last in the order, above
// the overlays.
beforeEach(async () => {
  map = await showSmallMap();
  addStyleLayer(map, { id: 'polys3d-fill', type: 'background', layout: { visibility: 'none' } }, floors.shapes);
});
afterEach(removeSmallMap);

/**
 * The layer has to be registered and wired before `addTo`, because the wired `addTo` draws the
 * overlays at once.
 */
function addOverlay<Layer extends TileLayer | GeoJsonOverlay>(key: string, layer: Layer): Layer {
  overlayLayers.set(key, layer);
  wireLayerSync(layer);
  layer.addTo(map);
  return layer;
}
const tiles = () => createTileLayer('test-tiles://tiles/{z}/{x}/{y}', { opacity: 0.6 });
const drawn = () => map.getLayersOrder().filter((id) => id !== 'base');
const place: FeatureCollection = {
  type: 'FeatureCollection',
  features: [{ type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates: [8, 46.5] } }],
};

test('overlays lie below the map items in the user’s order, those that it lacks above the others', () => {
  // The order runs from bottom to top. `off` has a place but no layer and leaves no trace; `fires`
  // has no place and goes on top.
  settings.overlayOrder = ['custom:1', 'off', 'sea'];
  addOverlay('fires', createGeoJsonOverlay());
  addOverlay('sea', tiles());
  addOverlay('custom:1', tiles());
  const fires = ['gl-ov-fires-fill', 'gl-ov-fires-line', 'gl-ov-fires-pt'];
  expect(drawn()).toEqual(['gl-ov-custom:1', 'gl-ov-sea', ...fires, 'polys3d-fill']);
  settings.overlayOrder = ['fires', 'sea', 'custom:1'];
  syncOverlays();
  expect(drawn()).toEqual([...fires, 'gl-ov-sea', 'gl-ov-custom:1', 'polys3d-fill']);
});

test('an overlay that is taken off goes with its source, and one with a similar key stays', () => {
  const sea = addOverlay('sea', tiles());
  // `gl-ov-sea` is also the beginning of `gl-ov-sea-ice-fill`, so removal by prefix would take
  // both overlays.
  addOverlay('sea-ice', createGeoJsonOverlay());
  sea.remove();
  expect(map.getSource('gl-ov-sea')).toBeUndefined();
  expect(drawn()).toEqual(['gl-ov-sea-ice-fill', 'gl-ov-sea-ice-line', 'gl-ov-sea-ice-pt', 'polys3d-fill']);
});

test('new features and a new opacity change what is drawn, and a new basemap keeps it', async () => {
  const fires = addOverlay('fires', createGeoJsonOverlay({ opacity: 0.5 }));
  fires.addData(place);
  syncOverlays();
  // No sync is needed after this: drawing the features has set the layer's `_applyOpacity` to
  // `syncOverlays`.
  fires.setOpacity(0.2);
  // Looked up again at each call, since the source may be another object after the basemap has
  // changed.
  const source = () => map.getSource<GeoJSONSource>('gl-ov-fires');
  const opacity = () => map.getPaintProperty('gl-ov-fires-pt', 'circle-opacity');
  expect([await source()?.getData(), opacity()]).toEqual([place, 0.2]);
  await changeBaseLayer('topo');
  expect([await source()?.getData(), opacity()]).toEqual([place, 0.2]);
});

test('new addresses of the tiles keep the source, and with it what is shown until they have come', () => {
  const sea = addOverlay('sea', tiles());
  const source = map.getSource('gl-ov-sea');
  sea._url = 'test-tiles://later/{z}/{x}/{y}';
  syncOverlays();
  // `toBe` asks for the very same object: a source removed and added again would have lost the
  // tiles on display.
  expect(map.getSource('gl-ov-sea')).toBe(source);
  expect(source?.serialize().tiles).toEqual(['test-tiles://later/{z}/{x}/{y}']);
});

test('an overlay that can’t be drawn leaves the others', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // Just the first call is refused; later ones reach the real method again.
  const addSource = vi.spyOn(RendererMap.prototype, 'addSource').mockImplementationOnce(() => {
    throw new Error('refused');
  });
  addOverlay('broken', tiles());
  expect(addSource).toHaveBeenCalledOnce();
  // Adding `sea` draws all overlays again, `broken` first. The second refusal is used up by that
  // new attempt, and `sea` gets its source.
  addSource.mockImplementationOnce(() => {
    throw new Error('refused');
  });
  addOverlay('sea', tiles());
  expect(drawn()).toEqual(['gl-ov-sea', 'polys3d-fill']);
});
