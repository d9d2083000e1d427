/** The UTM grid on the map. It is drawn anew after each move. */
import type { Feature, Geometry } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import type { TileLayer } from '../../map/basemaps/layer-objects';
import { clearGlSource, type DrawingLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers } from '../../map/drawing/top-layers';
import { transientLayers } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { createDrawnOverlay } from '../../map/overlays/drawn-overlay';
import { setOverlayOpacity, switchOverlay } from '../../map/overlays/overlay-switch';
import { coveredBoxes, placeLabel } from './grid-labels';
import { buildGridLines, utmGridSpacing } from './grid-lines';

const key = 'utmGrid';
const sourceId = 'gl-grid';

export function toggleUtmGrid(isOn: boolean): void {
  if (isOn && !overlayLayers.has(key)) overlayLayers.set(key, makeLayer());
  switchOverlay(key, isOn);
}

export const setGridOpacity = (percent: number): void => setOverlayOpacity(key, percent);

const makeLayer = (): TileLayer =>
  createDrawnOverlay(key, { sourceId, layers: gridLayers, opacity: 0.55, draw: drawUtmGrid, follow: drawUtmGrid });

/** The pale edges show the lines and numbers on dark maps, the dark middle on light ones. */
const gridLayers = (opacity: number): DrawingLayer[] => [
  {
    id: 'gl-grid-casing',
    type: 'line',
    filter: ['==', ['get', 'kind'], 'line'],
    paint: { 'line-color': '#fff', 'line-width': 3, 'line-opacity': opacity },
  },
  {
    id: 'gl-grid-lines',
    type: 'line',
    filter: ['==', ['get', 'kind'], 'line'],
    paint: { 'line-color': '#111', 'line-width': 1, 'line-opacity': opacity },
  },
  {
    id: 'gl-grid-labels',
    type: 'symbol',
    filter: ['==', ['get', 'kind'], 'label'],
    layout: { 'text-field': ['get', 'text'], 'text-size': 13, 'text-font': ['Noto Sans Bold'] },
    paint: { 'text-color': '#111', 'text-halo-color': '#fff', 'text-halo-width': 3 },
  },
];

function drawUtmGrid(): void {
  const map = currentMap();
  if (!map || !isOverlayOnMap(key)) return;
  const spacing = utmGridSpacing(map.getZoom());
  if (!spacing) {
    clearGlSource(map, sourceId);
    return;
  }
  const lines = buildGridLines(map.getBounds().pad(0.1), map.getCenter(), spacing);
  if (!lines) return;
  const covered = coveredBoxes(map);
  const features = lines.flatMap(({ text, points }) => {
    const label = placeLabel(map, points, covered);
    const line = makeFeature({ type: 'LineString', coordinates: points.map(toPosition) }, { kind: 'line' });
    return label
      ? [line, makeFeature({ type: 'Point', coordinates: toPosition(label) }, { kind: 'label', text })]
      : [line];
  });
  const opacity = overlayLayers.get(key)?.getOpacity() ?? 1;
  drawTopLayers(floors.ground + 2, sourceId, { type: 'FeatureCollection', features }, gridLayers(opacity));
}

const toPosition = ({ lat, lng }: LatLng): [number, number] => [lng, lat];

const makeFeature = (geometry: Geometry, properties: Feature['properties']): Feature => ({
  type: 'Feature',
  geometry,
  properties,
});

transientLayers.add(drawUtmGrid);
