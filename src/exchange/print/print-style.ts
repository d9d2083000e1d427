/** The style of the map on a sheet: what is on the screen, without what only the screen needs. */
import type { Feature } from 'geojson';
import type { LayerSpecification, SourceSpecification, StyleSpecification } from 'maplibre-gl';
import { nightShade } from '../../map/overlays/night-shade';
import { stripTerrainFromStyle } from '../../map/styles/resolve-style';
import { findObject } from '../../objects/store/object-store';
import { paperSlopes } from '../../terrain/shading/slope-tiles';
import { isWebTemplate, printTileAddress } from './print-tiles';
import { isDrawnAsSymbol } from './sheet-items';

/** What tools draw while they are in use. */
const screenOnly = /^(print-cover|gl-area-select|gldraft|marker-preview)/;

/** Sheets of this resolution show lines and names in the size of the screen; at others they keep that size on paper. */
export const usualDpi = 200;

export function buildPrintStyle(shown: StyleSpecification, dpi: number): StyleSpecification {
  const { sources, layers, ...style } = stripTerrainFromStyle(shown);
  const isPrinted = (layer: LayerSpecification): boolean =>
    layer.id !== nightShade &&
    !screenOnly.test(layer.id) &&
    !('source' in layer && typeof layer.source === 'string' && screenOnly.test(layer.source));
  return {
    ...style,
    projection: { type: 'mercator' },
    transition: { duration: 0, delay: 0 },
    sources: Object.fromEntries(
      Object.entries(sources)
        .filter(([id]) => !screenOnly.test(id))
        .map(([id, source]) => [id, preparePrintSource(id, source, dpi)]),
    ),
    layers: layers.filter(isPrinted).map(withoutFade),
  };
}

const withoutFade = (layer: LayerSpecification): LayerSpecification =>
  layer.type === 'raster' ? { ...layer, paint: { ...layer.paint, 'raster-fade-duration': 0 } } : layer;

function preparePrintSource(id: string, source: SourceSpecification, dpi: number): SourceSpecification {
  if (source.type === 'geojson') return id === 'markers3d' ? withoutSymbols(source) : source;
  if (source.type !== 'raster') return source;
  const sized = { ...source, tileSize: (256 * usualDpi) / dpi };
  if (!source.tiles?.length) return sized;
  if (!source.tiles.every(isWebTemplate)) return { ...sized, tiles: source.tiles.map(paperSlopes) };
  const { scheme, ...rest } = sized;
  return { ...rest, tiles: [printTileAddress({ templates: source.tiles, isTms: scheme === 'tms' })] };
}

/** Markers and clues have symbols of their own on the sheet. */
function withoutSymbols(source: Extract<SourceSpecification, { type: 'geojson' }>): SourceSpecification {
  const { data } = source;
  if (typeof data === 'string' || data.type !== 'FeatureCollection') return source;
  const isPin = ({ properties }: Feature): boolean => {
    const item = findObject(properties?.id);
    return !item || !isDrawnAsSymbol(item);
  };
  return { ...source, data: { ...data, features: data.features.filter(isPin) } };
}
