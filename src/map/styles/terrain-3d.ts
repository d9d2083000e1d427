/** Relief and buildings in three dimensions, added to the style on the map. */
import type { ExpressionSpecification, FillExtrusionLayerSpecification, SkySpecification } from 'maplibre-gl';
import { currentMap } from '../map-view';
import { terrainDemSource } from '../renderer/terrain-source';
import { terrain } from './new-style';

const firstPresent = (...values: (string | number)[]): ExpressionSpecification =>
  [
    'coalesce',
    ...values.map((value) => (typeof value === 'string' ? ['get', value] : value)),
  ] as ExpressionSpecification;

/** They rise out of the ground within one zoom level. */
const buildings: FillExtrusionLayerSpecification[] = [
  {
    id: 'ofm-3d-buildings',
    type: 'fill-extrusion',
    source: 'openmaptiles',
    'source-layer': 'building',
    minzoom: 13,
    paint: {
      'fill-extrusion-color': '#9aa0a6',
      'fill-extrusion-height': [
        'interpolate',
        ['linear'],
        ['zoom'],
        13,
        0,
        14,
        firstPresent('render_height', 'height', 5),
      ],
      'fill-extrusion-base': firstPresent('render_min_height', 'min_height', 0),
      'fill-extrusion-opacity': 0.85,
    },
  },
  {
    id: 'vt-3d-buildings',
    type: 'fill-extrusion',
    source: 'versatiles-shortbread',
    'source-layer': 'buildings',
    minzoom: 14,
    paint: {
      'fill-extrusion-color': '#9aa0a6',
      'fill-extrusion-height': ['interpolate', ['linear'], ['zoom'], 14, 0, 15, 8],
      'fill-extrusion-opacity': 0.85,
    },
  },
];

/** Run after every style load in the terrain mode. */
export function enableTerrain3d(): void {
  const map = currentMap();
  if (!map) return;
  try {
    if (!map.getSource(terrain.source)) map.addSource(terrain.source, terrainDemSource());
    map.setTerrain(terrain);
    map.setSky(undefined as unknown as SkySpecification); // the renderer's way to clear it
    const firstLabel = map.getStyle().layers.find(({ type }) => type === 'symbol')?.id;
    for (const layer of buildings) {
      if (map.getSource(layer.source) && !map.getLayer(layer.id)) map._nativeAddLayer(layer, firstLabel);
    }
  } catch (error) {
    console.warn('[3d] enhance vector style failed', error);
  }
}
