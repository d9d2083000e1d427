/*
 * Starts the map from stored settings and checks where it opens, on which basemap, and what the
 * browser's online event sets off. Settings have to be written before startMap, as initMap reads
 * them at once. It also creates the map at once, so startMap can take it before it waits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { eventually } from '../../testing/eventually';
import { prepareSmallMap, removeSmallMap } from '../../testing/small-map';
import { currentBaseKey } from '../basemaps/layer-catalogue';
import { mapReady } from '../map-ready';
import { currentMap, type MapView } from '../map-view';
import { recordFailedTile } from '../renderer/failed-tiles';
import { commitStyleBuiltOffline, noteStyleBuiltOffline } from '../styles/style-built-offline';
import { initMap } from './map-start';

beforeEach(() => {
  prepareSmallMap();
  settings.baseLayer = 'osm';
});
afterEach(removeSmallMap);

async function startMap(): Promise<MapView> {
  initMap();
  const map = currentMap() as MapView;
  await mapReady();
  return map;
}

// Centre and zoom are judged apart: latitude 95 is replaced while its zoom 3 stays. Zeros are real
// values and are kept.
test.each([
  [null, null, { lat: 39.8283, lng: -98.5795 }, 4],
  [{ lat: 0, lng: 0 }, 3, { lat: 0, lng: 0 }, 3],
  [{ lat: 95, lng: 0 }, 3, { lat: 39.8283, lng: -98.5795 }, 3],
])('a map left at %o and zoom %o opens there, on a basemap that exists', async (mapCenter, mapZoom, centre, zoom) => {
  Object.assign(settings, { mapCenter, mapZoom, baseLayer: 'dropped' });
  const map = await startMap();
  expect({ ...map.getCenter() }).toEqual(centre);
  expect([map.getZoom(), currentBaseKey()]).toEqual([zoom, 'osm']);
});

test('the network’s return rebuilds a style that was built without it, and else asks for failed tiles', async () => {
  const map = await startMap();
  const setStyle = vi.spyOn(map, 'setStyle');
  recordFailedTile('baseRaster', { z: 4, x: 3, y: 6 });
  const getSource = vi.spyOn(map, 'getSource');
  window.dispatchEvent(new Event('online'));
  expect(setStyle).not.toHaveBeenCalled();
  expect(getSource).toHaveBeenCalledWith('baseRaster');

  // Noting alone changes nothing; the commit makes it count. The rebuild is asynchronous, hence
  // the wait below.
  noteStyleBuiltOffline(true);
  commitStyleBuiltOffline();
  window.dispatchEvent(new Event('online'));
  await eventually(() => expect(setStyle).toHaveBeenCalled());
});
