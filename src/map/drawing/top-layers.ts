/** What always lies above the basemap and the overlays. */
import type { GeoJSON } from 'geojson';
import type { GeoJSONSource } from 'maplibre-gl';
import { currentMap } from '../map-view';
import { type DrawingLayer, placeLayers, upsertGlOverlay } from './drawing-layers';

/** From the bottom to the top. */
export const topLayerOrder = [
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
  'gl-tapmeasure-line',
  'gl-tapmeasure-end',
  'marker-preview-tip',
  'marker-preview-pins',
  'markers3d-pins',
  'markers3d-pts',
  'markers3d-labels',
  'gl-area-select-fill',
  'gl-area-select-line',
  'print-cover-fill',
  'print-cover-line',
];

export function raiseTopLayers(): void {
  const map = currentMap();
  if (map) placeLayers(map, topLayerOrder);
}

/** For what follows the pointer or the map: once it is there, only its data changes. */
export function drawTopLayers(sourceId: string, data: GeoJSON, layers: readonly DrawingLayer[]): void {
  const map = currentMap();
  const source = map?.getSource<GeoJSONSource>(sourceId);
  if (source && layers.every(({ id }) => map?.getLayer(id))) {
    void source.setData(data);
    return;
  }
  upsertGlOverlay(map, sourceId, data, layers);
  raiseTopLayers();
}
