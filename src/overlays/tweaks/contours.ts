/** Contour lines, made on this device from elevation tiles. */
import type { LayerSpecification, VectorTileSource } from 'maplibre-gl';
import { settings } from '../../core/settings/settings';
import { currentMap } from '../../map/map-view';
import { contourThresholds } from './contour-intervals';
import { contourTileUrl } from './contour-tiles';
import { contourLabelPaint, regularFont } from './palette';
import { addTweakLayers, hasStyle, removeTweakLayers } from './tweak-layers';

const color = '#8b5a2b';
const source = 'ql-contours';

/**
 * `level` is the position in the pair of distances of the largest one that divides the elevation.
 * With 40 and 200 feet, the line at 240 has level 0 and is thin, the one at 400 has level 1, is
 * bold and gets a label. `ele` is already in the chosen unit, so the label only appends its name.
 */
const makeLayers = (): LayerSpecification[] => [
  {
    id: 'ql-contour-minor',
    type: 'line',
    source,
    'source-layer': 'contours',
    filter: ['==', ['get', 'level'], 0],
    paint: { 'line-color': color, 'line-opacity': 0.55, 'line-width': 0.7 },
  },
  {
    id: 'ql-contour-index',
    type: 'line',
    source,
    'source-layer': 'contours',
    filter: ['>=', ['get', 'level'], 1],
    paint: { 'line-color': color, 'line-opacity': 0.85, 'line-width': 1.4 },
  },
  {
    id: 'ql-contour-label',
    type: 'symbol',
    source,
    'source-layer': 'contours',
    filter: ['>=', ['get', 'level'], 1],
    layout: {
      'text-field': ['concat', ['number-format', ['get', 'ele'], {}], ` ${settings.elevUnit}`],
      'text-font': regularFont,
      'text-size': 10.5,
      'symbol-placement': 'line',
    },
    paint: contourLabelPaint,
  },
];

/** Lines of another unit or interval are replaced. */
export function addContourLayers(): void {
  const map = currentMap();
  if (!map || !hasStyle()) return;
  const url = contourTileUrl();
  // The address holds unit and interval, so a different one means outdated lines. This has to come
  // before the next check, which adds a source only where none is left.
  if (map.getSource<VectorTileSource>(source)?.tiles?.[0] !== url) removeTweakLayers((tweak) => tweak === 'contours');
  if (!map.getSource(source)) {
    // Below the first threshold there are no levels to draw, so no tiles are asked for: 400 feet
    // start at zoom 9, 40 feet at 12. Past zoom 15 the map enlarges the tiles it has.
    const minzoom = Math.min(...Object.keys(contourThresholds()).map(Number));
    map.addSource(source, { type: 'vector', tiles: [url], minzoom, maxzoom: 15 });
  }
  addTweakLayers('contours', makeLayers(), 'ground');
}
