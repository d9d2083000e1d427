import type { FeatureCollection, Point } from 'geojson';
import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { settings } from '../../core/settings/settings';
import type { MapView } from '../../map/map-view';
import { changeBaseLayer } from '../../map/picker/basemap-switch';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { setGridOpacity, toggleUtmGrid } from './feature';

// The map is 300 by 200 pixels.
let map: MapView;
beforeEach(async () => {
  map = await showSmallMap();
  map.jumpTo({ center: [9, 46.505], zoom: 14 });
});
afterEach(removeSmallMap);

const layers = () => map.getLayersOrder().filter((id) => id.startsWith('gl-grid'));

async function numbers(): Promise<[text: string, x: number, y: number][]> {
  const data = (await map.getSource<GeoJSONSource>('gl-grid')?.getData()) as FeatureCollection | undefined;
  return (data?.features ?? [])
    .filter(({ properties }) => properties?.kind === 'label')
    .map(({ geometry, properties }) => {
      const { x, y } = map.project((geometry as Point).coordinates as [number, number]);
      return [properties?.text, Math.round(x), Math.round(y)];
    });
}

test('each line has its number at the visible top or left, beside what covers the map there', async () => {
  toggleUtmGrid(true);
  const [easting, northing] = await numbers();
  expect(easting).toEqual(['500', 150, expect.closeTo(13, -0.5)]);
  expect(northing).toEqual(['5150', expect.closeTo(21, -0.5), expect.any(Number)]);

  const readout = Object.assign(document.createElement('div'), { id: 'coordBox' });
  readout.style.cssText = 'position:fixed;inset:0 auto auto 0;width:200px;height:40px';
  document.body.append(readout);
  map.panBy([1, 0], { animate: false });
  expect((await numbers())[0]?.[2]).toBeGreaterThan(50);
  readout.remove();
});

test('the grid follows the map, outlives its basemap, and leaves nothing behind when it goes', async () => {
  toggleUtmGrid(true);
  map.jumpTo({ zoom: 7 });
  expect(await numbers()).toEqual([]);
  map.jumpTo({ zoom: 14 });
  expect(await numbers()).toHaveLength(2);
  await changeBaseLayer('topo');
  expect(await numbers()).toHaveLength(2);

  setGridOpacity(30);
  expect(map.getPaintProperty('gl-grid-lines', 'line-opacity')).toBe(0.3);
  toggleUtmGrid(false);
  map.jumpTo({ zoom: 14.5 });
  expect([layers(), map.getSource('gl-grid')]).toEqual([[], undefined]);
  toggleUtmGrid(true);
  expect(map.getPaintProperty('gl-grid-lines', 'line-opacity')).toBe(0.3);
  expect(settings.overlayState.utmGrid).toEqual({ on: true, opacity: 0.3 });
});
