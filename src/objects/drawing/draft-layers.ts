/** Draws what is being drawn, measured or planned, with handles to drag. */

import type { Feature, GeoJSON, Position } from 'geojson';
import { unwrapLine } from '../../core/geo/great-circle';
import type { DrawingLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers } from '../../map/drawing/top-layers';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { type Draft, shownDrafts } from './drafts';

const sourceId = 'gldraft';

/**
 * All three layers read one source and pick their features by kind. The order matters: fill lies
 * at the bottom, then the line, with the handles on top.
 */
const layers: DrawingLayer[] = [
  {
    id: 'gldraft-fill',
    type: 'fill',
    filter: ['==', ['get', 'kind'], 'fill'],
    paint: { 'fill-color': ['get', 'color'], 'fill-opacity': 0.25 },
  },
  {
    id: 'gldraft-line',
    type: 'line',
    filter: ['==', ['get', 'kind'], 'line'],
    paint: { 'line-color': ['get', 'color'], 'line-width': 3, 'line-opacity': 0.95, 'line-dasharray': [3, 2] },
  },
  {
    id: 'gldraft-verts',
    type: 'circle',
    filter: ['==', ['get', 'kind'], 'vertex'],
    paint: {
      'circle-radius': ['coalesce', ['get', 'r'], 5],
      'circle-color': '#ffffff',
      'circle-stroke-color': ['get', 'color'],
      'circle-stroke-width': 2,
    },
  },
];

export function syncDraftLayers(): void {
  const map = currentMap();
  if (!map) return;
  const data: GeoJSON = { type: 'FeatureCollection', features: shownDrafts().flatMap(draftFeatures) };
  // Once the source exists, an empty collection is drawn as well, because that is what clears the
  // last sketch. Before the first sketch there is nothing to clear, so no layers are made.
  if (map.getSource(sourceId) || data.features.length > 0) drawTopLayers(floors.drafts + 1, sourceId, data, layers);
}

function draftFeatures({ arr, points, color, handles, radius: r, isFilled, stroke: s }: Draft): Feature[] {
  const line: Position[] = unwrapLine(points).map(({ lat, lng }) => [lng, lat]);
  const feature = (kind: string, geometry: Feature['geometry'], properties = {}): Feature => ({
    type: 'Feature',
    geometry,
    properties: { kind, color, ...properties },
  });
  // Handles take their place from the unwrapped line, so they stay on it across the date line. A
  // draft without a radius leaves r undefined, and the layer falls back to 5.
  const features = handles.map((idx) =>
    feature('vertex', { type: 'Point', coordinates: line[idx] }, { arr, idx, s, r }),
  );
  // The route draws its own line.
  if (arr === 'route') return features;
  if (line.length >= 2) features.unshift(feature('line', { type: 'LineString', coordinates: line }));
  if (isFilled && line.length >= 3) {
    // A GeoJSON ring must end where it begins, so three points become four positions.
    features.unshift(feature('fill', { type: 'Polygon', coordinates: [[...line, line[0]]] }));
  }
  return features;
}

// Connected on loading, so this module has to be imported before the hook can draw anything.
hooks.syncDraftLayers.connect(syncDraftLayers);
