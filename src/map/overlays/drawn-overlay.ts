/** Overlays that a feature draws itself. Their switch, opacity and place in the order are kept as those of the others. */
import { settings } from '../../core/settings/settings';
import { createTileLayer, type TileLayer } from '../basemaps/layer-objects';
import { type DrawingLayer, removeGlOverlay } from '../drawing/drawing-layers';
import { currentMap } from '../map-view';

type Drawing = {
  sourceId: string;
  layers(opacity: number): DrawingLayer[];
  /** Unless the user has chosen one. */
  opacity: number;
  /** Runs when the overlay is put on the map. */
  draw(): void;
  /** Runs after each move of the map. */
  follow(): void;
};

export function createDrawnOverlay(key: string, { sourceId, layers, opacity, draw, follow }: Drawing): TileLayer {
  const layer = createTileLayer('', { opacity: settings.overlayState[key]?.opacity ?? opacity });
  const { remove, setOpacity } = layer;
  layer._onAddHook = () => {
    currentMap()?.on('moveend', follow);
    draw();
  };
  layer.remove = () => {
    currentMap()?.off('moveend', follow);
    removeGlOverlay(
      currentMap(),
      sourceId,
      layers(0).map(({ id }) => id),
    );
    return remove();
  };
  layer.setOpacity = (value) => {
    setOpacity(value);
    const map = currentMap();
    for (const { id, paint } of layers(value)) {
      if (!map?.getLayer(id)) continue;
      for (const [name, part] of Object.entries(paint ?? {})) {
        if (name.endsWith('-opacity')) map.setPaintProperty(id, name as 'line-opacity', part);
      }
    }
    return layer;
  };
  return layer;
}
