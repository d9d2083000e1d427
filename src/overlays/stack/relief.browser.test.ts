import { addProtocol, type RasterDEMTileSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { registerPmtilesProtocol } from '../../archives/archive-reader';
import { archiveStore } from '../../archives/offline-stores';
import { services } from '../../core/services';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { MapView } from '../../map/map-view';
import { toggle3D } from '../../map/picker/view-mode-switch';
import { drawElevationTile, elevationTileOf, saveElevation } from '../../testing/elevation';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { initOverlayLayers } from '../overlay-layers';
import { followRelief } from './relief';

let map: MapView;
let isServed: boolean;

beforeEach(async () => {
  await archiveStore.clear();
  registerPmtilesProtocol({ addProtocol });
  addProtocol('test-elevation', async ({ url }) => {
    if (!isServed) throw new Error('no signal');
    const tile = elevationTileOf(new URL(url));
    return {
      data: tile ? await drawElevationTile(() => 500, tile) : { tiles: ['test-elevation://a/{z}/{x}/{y}.webp'] },
    };
  });
  Object.assign(services, { elevationTiles: 'test-elevation://a/tilejson.json', esri: 'test-tiles://tiles' });
  isServed = true;
  map = await showSmallMap();
  initOverlayLayers();
  followRelief();
});
afterEach(removeSmallMap);

const sourceOf = (id: string) => map.getSource<RasterDEMTileSource>(id)?.url;
const showHillshade = () => overlayLayers.get('hillshade')?.addTo(map);

test('saved elevation serves where it covers the view, and elsewhere only when the service fails', async () => {
  const { fileName } = await saveElevation(() => 500, { minLat: 46, minLon: 7.5, maxLat: 47, maxLon: 8.5 });
  showHillshade();
  const isFrom = (url: string) => eventually(() => expect(sourceOf('gl-ov-hillshade-dem')).toBe(url));
  await isFrom(`pmtiles://${fileName}`);
  map.jumpTo({ center: [11, 47] });
  await isFrom(services.elevationTiles);
  overlayLayers.get('hillshade')?.remove?.();
  map.jumpTo({ center: [8, 46.5] });
  showHillshade();
  await isFrom(`pmtiles://${fileName}`);
  map.jumpTo({ center: [11, 47] });
  await isFrom(services.elevationTiles);
  expect(map.getSource<RasterDEMTileSource>('gl-ov-hillshade-dem')?.tileBounds).toBeUndefined();
  isServed = false;
  map.jumpTo({ center: [8.5, 46.5] });
  await isFrom(`pmtiles://${fileName}`);
});

test('where no elevation arrives, hillshade has its ready-made tiles, and 3D says why it is flat', async () => {
  isServed = false;
  await toggle3D();
  showHillshade();
  await eventually(() => expect(map.getLayer('gl-ov-hillshade')?.type).toBe('raster'));
  await eventually(() => expect(document.body.textContent).toContain('Terrain could not be loaded here'));
});
