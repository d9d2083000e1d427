/** Drawings that are updated often, on a floor of their own. */
import type { Feature, GeoJSON, Geometry } from 'geojson';
import type { FillLayerSpecification, GeoJSONSource, LineLayerSpecification } from 'maplibre-gl';
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { currentMap } from '../map-view';
import { type DrawingLayer, upsertGlOverlay } from './drawing-layers';

/**
 * For what follows the pointer or the map: once it is there, only its data changes. A single feature with an id, which
 * stays the same, replaces the one before: the renderer then makes only the tiles anew that it is on.
 */
export function drawTopLayers(floor: number, sourceId: string, data: GeoJSON, layers: readonly DrawingLayer[]): void {
  const map = currentMap();
  const source = map?.getSource<GeoJSONSource>(sourceId);
  if (source && layers.every(({ id }) => map?.getLayer(id))) {
    const features = data.type === 'FeatureCollection' ? data.features : [];
    void (features.length === 1 && features[0].id !== undefined
      ? source.updateData({ add: features })
      : source.setData(data));
    return;
  }
  upsertGlOverlay(map, sourceId, data, layers, floor);
}

/** The layer `id-line` through the points, and `id-fill` below it for an area. Fewer than two points empty it. */
export function drawTopLine(
  floor: number,
  id: string,
  points: readonly LatLng[],
  line: LineLayerSpecification['paint'],
  fill?: FillLayerSpecification['paint'],
): void {
  const isDrawn = points.length >= 2;
  if (!isDrawn && !currentMap()?.getSource(id)) return;
  const path = unwrapLine(points).map(({ lat, lng }) => [lng, lat]);
  const geometry: Geometry = fill
    ? { type: 'Polygon', coordinates: [[...path, path[0]]] }
    : { type: 'LineString', coordinates: path };
  const layers: DrawingLayer[] = [{ id: `${id}-line`, type: 'line', paint: line, layout: { 'line-join': 'round' } }];
  if (fill) layers.unshift({ id: `${id}-fill`, type: 'fill', paint: fill });
  const features: Feature[] = isDrawn ? [{ type: 'Feature', geometry, properties: {} }] : [];
  drawTopLayers(floor, id, { type: 'FeatureCollection', features }, layers);
}
