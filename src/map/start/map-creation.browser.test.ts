/*
 * Creates maps in a browser page and looks at what the renderer draws, what it reports and which
 * of its methods get called. Before each test the page body is emptied down to a container of
 * fixed size, and the current map is removed afterwards. Tests that need a finished map go through
 * openMap; the one on silent tiles calls createMapView itself, because it has to decide when
 * waiting ends.
 */
import { addProtocol } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { eventually } from '../../testing/eventually';
import { defaultBaseKey } from '../basemaps/basemap-table';
import { setCurrentBase } from '../basemaps/layer-catalogue';
import { publishMap, syncObjectLayers } from '../map-hooks';
import { mapReady, markMapReady } from '../map-ready';
import { currentMap, type MapView } from '../map-view';
import { mapDiagnostics } from '../renderer/map-diagnostics';
import { createMapView } from './map-creation';

const zurich = { lat: 47.37, lng: 8.54 };

// The base key and the container must be there before createMapView, which builds the style from
// the current key and looks for the id map3d. Pixel positions in the tests count on 300 by 200.
beforeEach(() => {
  services.shortbreadTiles = ''; // so the tiles are those of the world map that comes with the app
  setCurrentBase(defaultBaseKey);
  const container = Object.assign(document.createElement('div'), { id: 'map3d' });
  Object.assign(container.style, { width: '300px', height: '200px' });
  document.body.replaceChildren(container);
});

afterEach(() => currentMap()?.remove());

async function openMap(zoom: number): Promise<MapView> {
  createMapView(zurich, zoom);
  await mapReady();
  const map = currentMap();
  if (!map) throw new Error('there is no map');
  return map;
}

/**
 * The empty array makes flatMap drop a layer, so the query is limited to symbol layers, the ones
 * with labels and icons.
 */
const drawnPlaces = (map: MapView) =>
  map.queryRenderedFeatures({ layers: map.getStyle().layers.flatMap(({ id, type }) => (type === 'symbol' ? id : [])) });

test('without a network the map draws the world, also deeper than its tiles', async () => {
  const map = await openMap(9);
  expect(drawnPlaces(map).map(({ properties }) => properties.name)).toContain('Zürich');
});

test('the map takes the latitude first, and jumps only over a few levels', async () => {
  const map = await openMap(9);
  const ease = vi.spyOn(map, 'easeTo');
  // The renderer's own arrays begin with the longitude. This also goes from zoom 9 to 4, five
  // levels, without easeTo.
  expect(map.setView([10, 20], 4).getCenter()).toMatchObject({ lat: 10, lng: 20 });
  expect(map.setView({ lat: 30, lng: 40 }).getZoom()).toBe(4);
  map.fitBounds(
    [
      [0, 10],
      [20, 30],
    ],
    { duration: 0 },
  );
  expect(map.getBounds().getSouth()).toBeLessThan(0);
  // The corners are latitude first too: the longitudes 10 and 30 have their middle at 20. Read the
  // other way round it would be 10.
  expect(map.getBounds().getCenter().lng).toBeCloseTo(20);
  map.flyTo({ bearing: 30, duration: 0 });
  expect(map.getBearing()).toBeCloseTo(30);
  map.setZoom(14);
  expect(ease).not.toHaveBeenCalled();
  // From 14 to 4 is ten levels, and now setView hands over to easeTo.
  map.setView(zurich, 4);
  expect(ease).toHaveBeenCalledWith(expect.objectContaining({ zoom: 4, duration: 900 }));
  expect(map.removeLayer('no such layer').hasLayer(null)).toBe(false);
});

test('tiles around the view are read ahead, and clicks at its edge still hit what is drawn there', async () => {
  const map = await openMap(5);
  map.triggerRepaint(); // it may be at rest already
  await map.once('idle');
  // This is 4 pixels from the right edge. The drawn area reaches 320 pixels further, so a query
  // that left out this shift would look in the wrong place. The circle has a radius of 3, so it is
  // hit at 296 and missed at 280.
  const edge = map.unproject([296, 100]);
  map.addSource('edge', { type: 'geojson', data: { type: 'Point', coordinates: edge.toArray() } });
  map.addLayer({ id: 'edge', type: 'circle', source: 'edge', paint: { 'circle-radius': 3 } });
  await map.once('idle');
  expect(mapDiagnostics.tileHalo).toMatchObject({ padX: 320, padY: 320, applied: true });
  expect(map.queryRenderedFeatures([296, 100], { layers: ['edge'] })).toHaveLength(1);
  expect(map.queryRenderedFeatures([280, 100], { layers: ['edge'] })).toHaveLength(0);
});

test('map items are drawn although the tiles of the basemap never answer', async () => {
  // The promise never settles, so the tiles neither arrive nor fail and the map's load event can't
  // complete the map.
  addProtocol('test-silent', () => new Promise(() => {}));
  services.openStreetMap = 'test-silent://tiles';
  setCurrentBase('osm');
  const drawItems = vi.fn();
  syncObjectLayers.connect(drawItems);
  createMapView(zurich, 9);
  await currentMap()?.once('style.load');
  expect(drawItems).not.toHaveBeenCalled();
  markMapReady(); // as start-up does when it stops waiting
  await eventually(() => expect(drawItems).toHaveBeenCalledOnce());
});

test('a renderer that has changed inside still draws the map', async () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  let restore = () => {};
  // createMapView publishes the map before it tunes the tile coverage, so this listener is on the
  // map before that tuning begins.
  publishMap.connect((map) => {
    map.on('styledata', () => {
      const [manager] = Object.values(map.style.tileManagers);
      const limits = manager.constructor as { maxOverzooming?: number };
      const { maxOverzooming } = limits;
      limits.maxOverzooming = undefined;
      restore = () => Object.assign(limits, { maxOverzooming });
    });
  });
  const map = await openMap(5);
  await eventually(() => expect(mapDiagnostics.tileCoverage).toMatchObject({ applied: false, via: 'gave-up' }));
  restore();
  expect(drawnPlaces(map)).not.toHaveLength(0);
  expect(report).toHaveBeenCalledOnce();
});
