/**
 * Where the layers of the style tweaks lie: above the basemap's own drawing, below its labels, the overlays and the map
 * items. Their ids, and those of their sources, begin with `ql-`.
 */
import type { LayerSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { floorOf } from '../../map/drawing/floors';
import { currentMap } from '../../map/map-view';
import { addCheckedLayer } from '../../map/renderer/renderer-internals';
import type { StyleTweak } from './tweak-choice';

const isOfTweaks = (id: string): boolean => id.startsWith('ql-');

const isLabel = ({ type }: { type: string }): boolean => type === 'symbol' || type === 'circle';

type Level = 'ground' | 'lines';

/** The layers of the map, the lowest first. */
function listLayers() {
  const map = currentMap();
  return (map?.getLayersOrder() ?? []).flatMap((id) => map?.getLayer(id) ?? []);
}

/** False while a new style loads. Asking the renderer for its style would make it write one down. */
export const hasStyle = (): boolean => (currentMap()?.getLayersOrder() ?? []).length > 0;

/** The layer directly above all tweaks; none when they are on top. */
const styleTweakAnchorLayer = (): string | undefined =>
  listLayers().find(({ id, type }) => !isOfTweaks(id) && (type === 'symbol' || floorOf(id) !== undefined))?.id;

/**
 * Puts layers of a tweak onto the map, later ones above earlier ones. Labels and icons go above all other tweaks; lines
 * and areas below the labels, with the level `ground` also below the roads. A layer that is there already stays as it is,
 * and one that the renderer refuses is left out.
 *
 * The layers are taken off when the tweak is turned off, and with the last layer of a source goes the source. While a new
 * style loads nothing happens: the tweaks are applied again when it is there.
 */
export const addTweakLayers = (tweak: StyleTweak, layers: readonly LayerSpecification[], level?: Level): void =>
  placeTweakLayers(
    layers.map((layer) => ({ ...layer, metadata: { tweak } })),
    level,
  );

/** For layers of several tweaks, each with its tweak in its metadata. */
export function placeTweakLayers(layers: readonly LayerSpecification[], level: Level = 'lines'): void {
  const present = listLayers();
  if (present.length === 0) return;
  const own = present.filter(({ id }) => isOfTweaks(id));
  const anchor = styleTweakAnchorLayer();
  const labels = own.find(isLabel)?.id ?? anchor;
  const roads = own.find(({ type, sourceLayer }) => type === 'line' && sourceLayer === 'streets')?.id;
  stackBelow(
    layers.filter((layer) => !isLabel(layer)),
    level === 'ground' ? (roads ?? labels) : labels,
  );
  stackBelow(layers.filter(isLabel), anchor);
}

/** From the top down, so that a new layer finds its place between those that are there. */
function stackBelow(layers: LayerSpecification[], ceiling?: string): void {
  const map = currentMap();
  if (!map) return;
  let above = ceiling;
  for (const layer of layers.reverse()) {
    try {
      if (!map.getLayer(layer.id)) addCheckedLayer(map, layer, above);
      if (map.getLayer(layer.id)) above = layer.id;
    } catch (error) {
      recordError(error, 'style tweaks');
      console.warn('[style tweaks]', layer.id, error);
    }
  }
}

/** Takes off the layers of the tweaks for which `isGone` holds. */
export function removeTweakLayers(isGone: (tweak: StyleTweak) => boolean): void {
  const map = currentMap();
  const own = listLayers().filter(({ id }) => isOfTweaks(id));
  const gone = own.filter(({ metadata }) => isGone((metadata as { tweak: StyleTweak }).tweak));
  for (const { id } of gone) map?.removeLayer(id);
  const usedSources = new Set(own.filter((layer) => !gone.includes(layer)).map(({ source }) => source));
  for (const source of new Set(gone.map(({ source }) => source))) {
    if (isOfTweaks(source) && !usedSources.has(source)) map?.removeSource(source);
  }
}
