/** Draws the drones' home positions, and where their cameras look. */
import type {
  AddLayerObject,
  CircleLayerSpecification,
  FillLayerSpecification,
  GeoJSONSource,
  LineLayerSpecification,
} from 'maplibre-gl';
import { errorText } from '../../core/error-text';
import type { MapTool } from '../../map/drawing/map-tools';
import { appToolRegistry } from '../../map/drawing/map-tools';
import { buildUasGeoJson, type UasGeometryItem } from './uas-geometry';

/**
 * Ties the layers to the data: `addSource`, each layer and the later `getSource` must use the same
 * id.
 */
const source = 'uas-geometry';
const orange = '#f97316';

type Look = Pick<FillLayerSpecification | LineLayerSpecification | CircleLayerSpecification, 'type' | 'paint'>;

/**
 * All layers share one source, and the filter leaves each with the features of its `kind`.
 */
const layerOf = (id: string, kind: string, look: Look) =>
  ({ id, source, filter: ['==', ['get', 'kind'], kind], ...look }) as AddLayerObject;

const dot = (radius: number, color: string): Look => ({
  type: 'circle',
  paint: {
    'circle-radius': radius,
    'circle-color': color,
    'circle-stroke-color': '#ffffff',
    'circle-stroke-width': 2,
  },
});

/**
 * The view cone has two layers, since a fill can't set the width of its outline.
 */
const layers = [
  layerOf('uas-fov-fill', 'fov', { type: 'fill', paint: { 'fill-color': orange, 'fill-opacity': 0.14 } }),
  layerOf('uas-fov-line', 'fov', {
    type: 'line',
    paint: { 'line-color': orange, 'line-width': 1.5, 'line-opacity': 0.6 },
  }),
  layerOf('uas-spi', 'spi', dot(6, orange)),
  layerOf('uas-home', 'home', dot(5, '#22c55e')),
];

export const uasMapTool: MapTool = {
  id: 'uas',
  name: 'UAS',
  subscribes: ['uas.geometry'],
  // The source comes before the layers that refer to it, and starts empty until the first message
  // arrives.
  onActivate({ map, addSource, addLayer, subscribe }) {
    addSource(source, { type: 'geojson', data: buildUasGeoJson([]) });
    for (const layer of layers) {
      // Caught for each layer, so that one rejected layer stops neither the others nor the
      // subscription below.
      try {
        addLayer(layer);
      } catch (error) {
        console.error(`[tools/uas] layer ${layer.id} rejected:`, errorText(error));
      }
    }
    subscribe('uas.geometry', (items: UasGeometryItem[]) => {
      try {
        // `setData` replaces everything, so a drone that is missing from `items` vanishes from the
        // map. If the source is gone, nothing happens.
        map.getSource<GeoJSONSource>(source)?.setData(buildUasGeoJson(items));
      } catch (error) {
        console.error('[tools/uas] could not update geometry:', errorText(error));
      }
    });
  },
};

/** For the first drone link, before anything is published. */
export function startUasTool(): void {
  const registry = appToolRegistry();
  // Without a registry nothing happens, and a further call finds the tool registered and leaves it
  // alone.
  if (!registry || registry.get(uasMapTool.id)) return;
  void registry.activate(registry.register(uasMapTool));
}
