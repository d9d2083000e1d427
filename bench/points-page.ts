/** What the measurement of stored points does in the app's page. */
import type { FeatureCollection, Point } from 'geojson';
import type { GeoJSONSource } from 'maplibre-gl';
import { settings } from '../src/core/settings/settings';
import { currentMap, type MapView } from '../src/map/map-view';
import { overpassStyles } from '../src/overlays/points/overpass-styles';
import { addPoiFeatures } from '../src/overlays/points/poi-store';
import { featuresNear, refreshOverpassSources } from '../src/overlays/points/poi-view';
import { applyStyleTweaks } from '../src/overlays/tweaks/apply-tweaks';

const source = 'ql-op-peaks';
const storedPoints = 50_000;

async function waitForPoints(map: MapView): Promise<void> {
  const draw = () => new Promise((resolve) => map.once('render', resolve).triggerRepaint());
  await draw();
  while (!map.isSourceLoaded(source)) await new Promise((resolve) => map.once('sourcedata', resolve));
  await draw();
}

function pointsInView(map: MapView): FeatureCollection {
  const view = map.getBounds();
  const features = featuresNear('peaks').filter(({ geometry }) => {
    const [lon, lat] = (geometry as Point).coordinates;
    return lon > view.getWest() && lon < view.getEast() && lat > view.getSouth() && lat < view.getNorth();
  });
  return { type: 'FeatureCollection', features };
}

const bench = {
  /** Over four degrees of longitude and two of latitude. */
  async fill(): Promise<void> {
    const elements = Array.from({ length: storedPoints }, (_, id) => {
      const place = { lat: 45.5 + ((id * 0.754877) % 2), lon: 6 + ((id * 0.569841 * 4) % 4) };
      return { type: 'node', id, ...place, tags: { natural: 'peak', name: `Peak ${id}` } };
    });
    addPoiFeatures('peaks', overpassStyles.peaks.toFeatures(elements));
    settings.styleTweaks = ['peaks'];
    applyStyleTweaks();
    const map = currentMap() as MapView;
    map.jumpTo({ center: [8, 46.5], zoom: 11 });
    while (!map.getSource(source)) await new Promise((resolve) => setTimeout(resolve, 50));
  },
  /** Six moves by a third of the map's width; `by` says who gives the source its points. */
  async pan(by: 'app' | 'renderer', round: number): Promise<number> {
    const map = currentMap() as MapView;
    const step = ((map.getBounds().getEast() - map.getBounds().getWest()) / 3) * (round % 2 ? -1 : 1);
    const start = map.getCenter();
    const moveTo = (index: number) => void map.jumpTo({ center: [start.lng + index * step, start.lat] });
    const moves = [1, 2, 3, 4, 5, 6];
    map.off('moveend', refreshOverpassSources);
    const shown = moves.map((index) => {
      moveTo(index);
      return pointsInView(map);
    });
    moveTo(0);
    if (by === 'app') map.on('moveend', refreshOverpassSources);
    await new Promise((resolve) => map.once('idle', resolve).triggerRepaint());
    const begin = performance.now();
    for (const index of moves) {
      moveTo(index);
      if (by === 'renderer') map.getSource<GeoJSONSource>(source)?.setData(shown[index - 1]);
      await waitForPoints(map);
    }
    return performance.now() - begin;
  },
};

Object.assign(globalThis, { pointsBench: bench });
