/** Hands the renderer only what has changed since the last redraw: a map may hold thousands of items. */
import type { Point } from 'geojson';
import type { GeoJSONSource } from 'maplibre-gl';
import { haversineDistance } from '../../core/geo/great-circle';
import { moduleState } from '../../core/module-state';
import * as hooks from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import type { ItemFeature, ItemSource } from './item-features';

const state = moduleState(() => ({
  /** What each source of the map holds. A new style has new sources. */
  drawn: new WeakMap<GeoJSONSource, ItemFeature[]>(),
}));

/** An item that hasn't changed must come with the same features as before. */
export function drawFeatures(map: MapView, id: ItemSource, features: ItemFeature[]): void {
  if (!map.getSource(id)) map.addSource(id, { type: 'geojson', data: { type: 'FeatureCollection', features } });
  else updateFeatures(map.getSource<GeoJSONSource>(id) as GeoJSONSource, features);
  state.drawn.set(map.getSource<GeoJSONSource>(id) as GeoJSONSource, features);
}

function updateFeatures(source: GeoJSONSource, features: ItemFeature[]): void {
  const drawn = state.drawn.get(source);
  if (!drawn) {
    void source.setData({ type: 'FeatureCollection', features });
    return;
  }
  if (drawn.length === features.length && drawn.every((feature, index) => feature === features[index])) return;
  const before = new Set(drawn);
  const ids = new Set(features.map(({ id }) => id));
  void source.updateData({
    remove: drawn.filter(({ id }) => !ids.has(id)).map(({ id }) => id),
    add: features.filter((feature) => !before.has(feature)),
  });
}

/** Half of a pin as the map shows it, in pixels. */
const halfPin = { width: 11, height: 13 };
const farAway = 1_000_000; // metres

/**
 * The ids of the markers whose pins are within reach of a place on the screen. The renderer finds a marker only when it
 * has placed it among all labels, and a busy phone needs seconds for that.
 */
export function findMarkersAt({ x, y }: { x: number; y: number }, reach: number): string[] {
  const map = currentMap();
  const source = map?.getSource<GeoJSONSource>('markers3d');
  const markers = (source && state.drawn.get(source)) ?? [];
  const isThere = ({ geometry, properties }: ItemFeature): boolean => {
    const [lng, lat] = (geometry as Point).coordinates;
    const size = Number(properties.iconScale);
    const tip = (map as MapView).project([lng, lat]);
    const middle = properties.pt ? tip.y : tip.y - halfPin.height * size;
    if (Math.abs(tip.x - x) > halfPin.width * size + reach) return false;
    if (Math.abs(middle - y) > halfPin.height * size + reach) return false;
    // Not one behind the globe
    return haversineDistance((map as MapView).unproject(tip), { lat, lng }) < farAway;
  };
  return markers.filter(isThere).map(({ properties }) => String(properties.id));
}

hooks.findMarkersAt.connect(findMarkersAt);
