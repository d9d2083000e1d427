import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startMapTools } from '../../map/drawing/map-tools';
import { appTopicBus } from '../../map/drawing/topic-bus';
import type { MapView } from '../../map/map-view';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { applyDroneUpdate, droneEvents, removeDrones } from './drone-table';
import { startUasTool } from './uas-map-tool';

let map: MapView;
beforeEach(async () => {
  map = await showSmallMap();
});
afterEach(removeSmallMap);

test('a drone, its home and what its camera sees are on the map until its link ends', async () => {
  await startMapTools();
  startUasTool();
  startUasTool(); // for the next link
  droneEvents.geometry.add((items) => appTopicBus.publish('uas.geometry', items));
  const { lat, lng } = map.getCenter();
  applyDroneUpdate(3, { lat, lon: lng, altAgl: 120, headingDeg: 60 });
  applyDroneUpdate(3, { home: { lat: lat + 0.01, lon: lng, altMsl: 500 }, battery: 64 });
  const drone = document.querySelector('.maplibregl-marker');
  expect(drone?.getAttribute('title')).toBe('Drone 3 · Alt 120.0 m · 🔋64%');
  const kinds = async () => {
    const data = await map.getSource<GeoJSONSource>('uas-geometry')?.getData();
    return data?.type === 'FeatureCollection' && data.features.map(({ properties }) => properties?.kind);
  };
  expect(await kinds()).toEqual(['fov', 'spi', 'home']);
  removeDrones();
  expect([await kinds(), drone?.isConnected]).toEqual([[], false]);
});
