/**
 * Where the layers of the style tweaks lie: above the basemap's own drawing, below its labels, the overlays and the map
 * items. Their ids begin with `ql-`.
 */
import type { LayerSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { addStyleLayer } from '../../map/drawing/drawing-layers';
import { topLayerOrder } from '../../map/drawing/top-layers';
import { currentMap, type MapView } from '../../map/map-view';
import { nightShade } from '../../map/overlays/night-shade';

export const isTweakLayer = (id: string): boolean => id.startsWith('ql-');

const isOwnDrawing = (id: string): boolean => id.startsWith('gl-') || id === nightShade || topLayerOrder.includes(id);

const isLabel = ({ type }: { type: string }): boolean => type === 'symbol' || type === 'circle';

type LayerTest = (layer: NonNullable<ReturnType<MapView['getLayer']>>) => unknown;

const findLayer = (map: MapView, test: LayerTest): string | undefined =>
  map.getLayersOrder().find((id) => {
    const layer = map.getLayer(id);
    return layer && test(layer);
  });

/** The layer directly above all tweaks; none when they are on top. */
export function styleTweakAnchorLayer(): string | undefined {
  const map = currentMap();
  return map
    ? findLayer(map, ({ id, type }) => !isTweakLayer(id) && (type === 'symbol' || isOwnDrawing(id)))
    : undefined;
}

/**
 * Puts layers of a tweak onto the map, later ones above earlier ones. Labels and icons go above all other tweaks; lines
 * and areas below the labels, with the level `ground` also below the roads. A layer that is there stays as it is, and
 * one that the renderer refuses is noted under `where` and left out. While a new style loads nothing happens: the tweaks
 * are applied again when it is there.
 */
export function addTweakLayers(
  where: string,
  layers: readonly LayerSpecification[],
  level: 'ground' | 'lines' = 'lines',
): void {
  const map = currentMap();
  if (!map || map.getLayersOrder().length === 0) return;
  const anchor = styleTweakAnchorLayer();
  const labels = findLayer(map, (layer) => isTweakLayer(layer.id) && isLabel(layer)) ?? anchor;
  const roads = findLayer(map, ({ id, type, sourceLayer }) => {
    return isTweakLayer(id) && type === 'line' && sourceLayer === 'streets';
  });
  const below = level === 'ground' ? (roads ?? labels) : labels;
  const linesFirst = [...layers].sort((a, b) => Number(isLabel(a)) - Number(isLabel(b)));
  for (const layer of linesFirst) {
    try {
      if (!map.getLayer(layer.id)) addStyleLayer(map, layer, isLabel(layer) ? anchor : below);
    } catch (error) {
      recordError(error, where);
      console.warn(`[${where}]`, layer.id, error);
    }
  }
}
