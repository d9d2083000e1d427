/** Draws the map items, and again whenever they change. */
import type {
  ExpressionSpecification,
  FillLayerSpecification,
  LineLayerSpecification,
  SymbolLayerSpecification,
} from 'maplibre-gl';
import { moduleState } from '../../core/module-state';
import { addStyleLayer, runWithIdleRetry } from '../../map/drawing/drawing-layers';
import { raiseTopLayers } from '../../map/drawing/top-layers';
import { currentMap, type MapView } from '../../map/map-view';
import { mapObjects, onObjectsChange } from '../store/object-store';
import { drawItemOnce } from './drawn-items';
import { type ItemFeature, itemSources } from './item-features';
import { applyLabelVisibility, labelLayer, labelText, objectLabelSize } from './item-labels';
import { drawFeatures } from './item-sources';
import { pinIconLayout } from './pin-layout';

const redrawDelay = 80; // ms after the last of many changes

const state = moduleState(() => ({ timer: 0, frame: 0 }));

export function watchObjectChanges(): void {
  onObjectsChange((pace) => (pace === 'now' ? drawAtNextFrame() : scheduleObjectLayerSync()));
}

export function scheduleObjectLayerSync(): void {
  clearTimeout(state.timer);
  state.timer = window.setTimeout(syncObjectLayers, redrawDelay);
}

function drawAtNextFrame(): void {
  state.frame ||= requestAnimationFrame(syncObjectLayers);
}

export function syncObjectLayers(): void {
  clearTimeout(state.timer);
  cancelAnimationFrame(state.frame);
  state.frame = 0;
  const map = currentMap();
  if (map) runWithIdleRetry(map, 'items', () => renderObjectLayers(map));
}

function renderObjectLayers(map: MapView): void {
  const features: Record<(typeof itemSources)[number], ItemFeature[]> = { markers3d: [], lines3d: [], polys3d: [] };
  for (const item of mapObjects()) {
    const drawing = drawItemOnce(item);
    if (drawing) features[drawing.source].push(...drawing.features);
  }
  for (const source of itemSources) drawFeatures(map, source, features[source]);
  for (const layer of itemLayers()) addMissingLayer(map, layer);
  applyLabelVisibility();
  raiseTopLayers();
}

type ItemLayer = FillLayerSpecification | LineLayerSpecification | SymbolLayerSpecification;

function addMissingLayer(map: MapView, layer: ItemLayer): void {
  if (map.getLayer(layer.id)) return;
  try {
    addStyleLayer(map, layer);
  } catch (error) {
    console.warn('[gl] addLayer failed:', layer.id, error);
  }
}

const isPointSymbol: ExpressionSpecification = ['==', ['get', 'pt'], 1];
const order: ExpressionSpecification = ['get', 'order'];

const itemLayers = (): ItemLayer[] => [
  {
    id: 'markers3d-pins',
    type: 'symbol',
    source: 'markers3d',
    filter: ['!=', ['get', 'pt'], 1],
    layout: pinIconLayout('bottom'),
  },
  { id: 'markers3d-pts', type: 'symbol', source: 'markers3d', filter: isPointSymbol, layout: pinIconLayout('center') },
  {
    id: labelLayer,
    type: 'symbol',
    source: 'markers3d',
    layout: {
      'text-field': labelText(),
      'text-font': ['Noto Sans Regular'],
      'text-size': objectLabelSize(),
      'text-offset': ['case', isPointSymbol, ['literal', [0, 1]], ['literal', [0, 0.6]]],
      'text-anchor': 'top',
      'text-optional': true,
    },
    paint: { 'text-color': '#fff', 'text-halo-color': '#000', 'text-halo-width': 1 },
  },
  {
    id: 'lines3d',
    type: 'line',
    source: 'lines3d',
    layout: { 'line-sort-key': order },
    paint: {
      'line-color': ['get', 'color'],
      'line-width': 3,
      'line-opacity': 0.85,
      'line-dasharray': ['case', ['==', ['get', 'dashed'], 1], ['literal', [10, 5]], ['literal', [1, 0]]],
    },
  },
  {
    id: 'polys3d-fill',
    type: 'fill',
    source: 'polys3d',
    layout: { 'fill-sort-key': order },
    paint: { 'fill-color': ['get', 'color'], 'fill-opacity': ['coalesce', ['get', 'fillOpacity'], 0.25] },
  },
  {
    id: 'polys3d-outline',
    type: 'line',
    source: 'polys3d',
    layout: { 'line-sort-key': order },
    paint: { 'line-color': ['get', 'color'], 'line-width': 2 },
  },
];
