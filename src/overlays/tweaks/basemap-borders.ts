/** Gives the basemap's own borders and their names the look of the tweaks. */
import type { LayerSpecification, StyleSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { currentMap, type MapView } from '../../map/map-view';
import { type BorderLevel, borderLabelPaint, borderLinePaint } from './palette';

type StyleLayer = NonNullable<ReturnType<MapView['getLayer']>>;

/** Basemap layers that gave way to the tweak. A new style has new layers. */
const state = moduleState(() => ({ hidden: new WeakSet<StyleLayer>() }));

const sourceLayerOf = (layer: LayerSpecification): unknown => ('source-layer' in layer ? layer['source-layer'] : null);

function numbersIn(value: unknown): number[] {
  if (Array.isArray(value)) return value.flatMap(numbersIn);
  return typeof value === 'number' ? [value] : [];
}

/** The levels that a filter names, in the old notation or as an expression. */
function adminLevelsIn(filter: unknown): number[] {
  if (!Array.isArray(filter)) return [];
  if (['all', 'any', 'none', '!'].includes(filter[0])) return filter.flatMap(adminLevelsIn);
  return JSON.stringify(filter).includes('"admin_level"') ? numbersIn(filter) : [];
}

function boundaryLevelOf(filter: unknown): BorderLevel {
  const levels = adminLevelsIn(filter);
  if (levels.length === 0) return 'county';
  const highest = Math.max(...levels);
  if (highest <= 2) return 'country';
  return highest <= 4 ? 'state' : 'county';
}

/** While the tweak draws the borders of countries and states, the basemap's are hidden. */
export function restyleBasemapBoundaries({ layers }: StyleSpecification, bordersOn: boolean): void {
  const map = currentMap();
  for (const layer of layers) {
    if (layer.type !== 'line' || layer.id.startsWith('ql-')) continue;
    if (!['boundaries', 'boundary'].includes(String(sourceLayerOf(layer)))) continue;
    const level = boundaryLevelOf(layer.filter);
    const paint = {
      'line-opacity': undefined,
      'line-dasharray': undefined,
      'line-blur': 0,
      ...borderLinePaint(level, /outline|casing/i.test(layer.id)),
    };
    paintLayer(layer.id, paint);
    const drawn = map?.getLayer(layer.id);
    if (drawn) hideLayer(drawn, bordersOn && level !== 'county');
  }
}

function hideLayer(layer: StyleLayer, isHidden: boolean): void {
  const map = currentMap();
  if (!isHidden) {
    if (state.hidden.delete(layer)) map?.setLayoutProperty(layer.id, 'visibility', 'visible');
  } else if (map?.getLayoutProperty(layer.id, 'visibility') !== 'none') {
    map?.setLayoutProperty(layer.id, 'visibility', 'none');
    state.hidden.add(layer);
  }
}

const isRegionLabel = (layer: LayerSpecification): boolean =>
  sourceLayerOf(layer) === 'boundary_labels' ||
  (sourceLayerOf(layer) === 'place' && /country|state|province|region/i.test(layer.id));

export function restyleBoundaryLabels({ layers }: StyleSpecification): void {
  for (const layer of layers) {
    if (layer.type === 'symbol' && !layer.id.startsWith('ql-') && isRegionLabel(layer)) {
      paintLayer(layer.id, borderLabelPaint);
    }
  }
}

/** A layer that keeps its look leaves the others. */
function paintLayer(id: string, paint: object): void {
  try {
    for (const [name, value] of Object.entries(paint)) {
      currentMap()?.setPaintProperty(id, name as 'line-color', value);
    }
  } catch (error) {
    recordError(error, 'boundary labels');
    console.warn('[boundary labels]', id, error);
  }
}
