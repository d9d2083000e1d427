/** Hands the renderer only what has changed since the last redraw: a map may hold thousands of items. */
import type { GeoJSONSource } from 'maplibre-gl';
import { moduleState } from '../../core/module-state';
import type { MapView } from '../../map/map-view';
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
