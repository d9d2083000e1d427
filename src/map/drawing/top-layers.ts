/** What always lies above the basemap and the overlays. */
import type { Feature, GeoJSON, Geometry } from 'geojson';
import type { FillLayerSpecification, GeoJSONSource, LineLayerSpecification } from 'maplibre-gl';
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { currentMap } from '../map-view';
import { type DrawingLayer, placeLayers, upsertGlOverlay } from './drawing-layers';

/** From the bottom to the top. */
export const topLayerOrder = [
  'quarl-wind-barbs',
  'quarl-wind-labels',
  'gl-grid-casing',
  'gl-grid-lines',
  'gl-grid-labels',
  'gl-route-line',
  'gldraft-fill',
  'gldraft-line',
  'gldraft-verts',
  'polys3d-fill',
  'polys3d-outline',
  'lines3d',
  'gl-measure-persist-fill',
  'gl-measure-persist-line',
  'gl-measure-line',
  'gl-track-live-line',
  'gl-nav-line',
  'gl-nav-end-pts',
  'gl-tapmeasure-line',
  'gl-tapmeasure-end-pts',
  'marker-preview-tip',
  'marker-preview-pins',
  'markers3d-pins',
  'markers3d-pts',
  'markers3d-labels',
  'gps3d-cone',
  'gps3d-pulse',
  'gps3d-arrow',
  'gps3d-label',
  'gl-area-select-fill',
  'gl-area-select-line',
  'print-cover-fill',
  'print-cover-line',
];

export function raiseTopLayers(): void {
  const map = currentMap();
  if (map) placeLayers(map, topLayerOrder);
}

/**
 * For what follows the pointer or the map: once it is there, only its data changes. A single feature with an id, which
 * stays the same, replaces the one before: the renderer then makes only the tiles anew that it is on.
 */
export function drawTopLayers(sourceId: string, data: GeoJSON, layers: readonly DrawingLayer[]): void {
  const map = currentMap();
  const source = map?.getSource<GeoJSONSource>(sourceId);
  if (source && layers.every(({ id }) => map?.getLayer(id))) {
    const features = data.type === 'FeatureCollection' ? data.features : [];
    void (features.length === 1 && features[0].id !== undefined
      ? source.updateData({ add: features })
      : source.setData(data));
    return;
  }
  upsertGlOverlay(map, sourceId, data, layers);
  raiseTopLayers();
}

/** The layer `id-line` through the points, and `id-fill` below it for an area. Fewer than two points empty it. */
export function drawTopLine(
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
  drawTopLayers(id, { type: 'FeatureCollection', features }, layers);
}
