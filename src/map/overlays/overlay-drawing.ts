/** What the renderer is given for each kind of overlay. */
import type {
  FilterSpecification,
  GeoJSONSourceSpecification,
  LayerSpecification,
  RasterSourceSpecification,
  SourceSpecification,
} from 'maplibre-gl';
import type { GeoJsonOverlay, TileLayer } from '../basemaps/layer-objects';
import { rasterFadeMs, rasterTileSize } from '../renderer/raster-tile-size';
import { arcgisDynamicServices } from '../renderer/request-transform';
import { isTerrainSourceReachable, terrainDemSource } from '../renderer/terrain-source';
import { wmsMaxZoom, wmsTileSources } from '../renderer/wms-tiles';

/** One source, and its layers from the bottom to the top, without the overlay's opacity. */
export type OverlayDrawing = { sourceId: string; source: SourceSpecification; layers: LayerSpecification[] };

const hour = 3_600_000; // ms

/** Undefined for a layer without an address: this deployment doesn't have its service. */
export function describeOverlay(key: string, layer: TileLayer | GeoJsonOverlay): OverlayDrawing | undefined {
  // Serves as the source id and, for rasters, as the layer id too; drawings with several layers
  // append a suffix to it.
  const id = `gl-ov-${key}`;
  // The presence of the property decides, not its value.
  return '_isGeoJsonOverlay' in layer ? drawFeatures(id, layer) : drawTiles(id, key, layer);
}

// Tiles

function drawTiles(id: string, key: string, layer: TileLayer): OverlayDrawing | undefined {
  // The order of the branches counts: the marked kinds come first, since their `_url` need not be
  // a tile template, and ordinary templates are what is left at the end.
  const { _url: url, options } = layer;
  if (options._isVectorArchiveOverlay && options._vectorTileUrl) return drawVectorArchive(id, options);
  if (options._isArcgisDynamic && options._arcgisService) {
    const { _arcgisService: service, _arcgisLayers: layers, _arcgisDrawing: drawing } = options;
    // The tile address carries just the key, so the service has to be registered before the first
    // tile is requested. Describing the same key again replaces the entry.
    arcgisDynamicServices.set(key, { service, layers, drawing });
    return drawRaster(id, options, { tiles: [withTime(`arcgisdyn:${key}/{z}/{x}/{y}`, layer)] });
  }
  // If elevation data can't be had, the layer goes on to the branches below and is drawn from its
  // ready-made tiles.
  if (options._demHillshade && isTerrainSourceReachable() && terrainDemSource().url) return drawRelief(id);
  if (options._isSlopeCompute || url.startsWith('quarl-slope://')) {
    // The device makes them: on sharp screens, smaller ones would be four times the work.
    return drawRaster(id, options, {
      tiles: [`quarl-slope://${options.computeMode ?? 'angle'}/{z}/{x}/{y}`],
      tileSize: 256,
    });
  }
  if (options._isWms) {
    if (!options._wmsUrl) return undefined;
    // The id in the tile address must be the one in `wmsTileSources`, or the tile request fails as
    // an unknown WMS.
    const wmsId = options._customId ?? key.replace(/^custom:/, '');
    wmsTileSources.set(wmsId, { url: options._wmsUrl, layers: options._wmsLayers, format: options._wmsFormat });
    // The limit stands after the spread and so overrides the layer's own: with `maxNativeZoom` 5
    // the source still gets `wmsMaxZoom`.
    return drawRaster(id, { ...options, maxNativeZoom: wmsMaxZoom }, { tiles: [`quarl-wms://${wmsId}/{z}/{x}/{y}`] });
  }
  // An archive is named by `url` instead of a list of tile addresses, so it has to be handled
  // before the check for placeholders.
  if (options._isArchiveOverlay && url) return drawRaster(id, options, { url });
  if (!/\{z\}|\{bbox-epsg-3857\}/.test(url)) return undefined;
  // The time is added before the hosts are filled in, so the addresses of all hosts carry the same
  // one.
  const template = overlayTileTemplate(layer);
  return drawRaster(id, options, {
    tiles: expandSubdomains(template.replace('{-y}', '{y}')),
    ...(template.includes('{-y}') && { scheme: 'tms' as const }), // rows are counted from the south
  });
}

/** After how long the service has new tiles, in ms. Undefined for those that don't change. */
export const tileRenewal = ({ options }: TileLayer): number | undefined => (options._hourly ? hour : options._renewal);

/** The address of an overlay's tiles, with the time of those that change. */
export const overlayTileTemplate = (layer: TileLayer): string => withTime(layer._url, layer);

function withTime(address: string, layer: TileLayer): string {
  const renewal = tileRenewal(layer);
  // A renewal of 0 also counts as none; the division below would otherwise put `NaN` into the
  // address.
  if (!renewal) return address;
  return `${address}${address.includes('?') ? '&' : '?'}time=${Math.floor(Date.now() / renewal) * renewal}`;
}

/** The renderer knows neither `{s}`, one of several hosts, nor `{r}`, a mark for sharp screens. */
export function expandSubdomains(template: string): string[] {
  const url = template.replace('{r}', '');
  return url.includes('{s}') ? ['a', 'b', 'c'].map((host) => url.replace('{s}', host)) : [url];
}

/**
 * `address` is spread after the default tile size, so the 256 of the slope tiles wins, but before
 * the zoom range, which it can't change. The upper limit is `maxNativeZoom`, else `maxZoom`, else
 * 19; `??` lets a limit of 0 stand.
 */
const drawRaster = (
  id: string,
  { minZoom, maxNativeZoom, maxZoom }: Partial<TileLayer['options']>,
  address: Pick<RasterSourceSpecification, 'tiles' | 'url' | 'tileSize' | 'scheme'>,
): OverlayDrawing => ({
  sourceId: id,
  source: {
    type: 'raster',
    tileSize: rasterTileSize(),
    ...address,
    minzoom: minZoom ?? 0,
    maxzoom: maxNativeZoom ?? maxZoom ?? 19,
  },
  layers: [{ id, type: 'raster', source: id, paint: { 'raster-fade-duration': rasterFadeMs } }],
});

/**
 * The suffix keeps the elevation source apart from the raster source that the same overlay has
 * under `id` when it is drawn from ready-made tiles. The slider scales the exaggeration: an
 * opacity of 0.6 makes 0.3 of the 0.5.
 */
const drawRelief = (id: string): OverlayDrawing => ({
  sourceId: `${id}-dem`,
  source: terrainDemSource(),
  layers: [
    {
      id,
      type: 'hillshade',
      source: `${id}-dem`,
      paint: { 'hillshade-shadow-color': '#473B24', 'hillshade-exaggeration': 0.5 },
    },
  ],
});

/**
 * The new `id` and `source` come after the spread, so they replace those of the style. The prefix
 * lets two archives both have a layer `water`. Without style layers the source is there but
 * nothing is drawn from it.
 */
const drawVectorArchive = (
  id: string,
  { _vectorTileUrl: url, _styleLayers: styleLayers = [], attribution }: TileLayer['options'],
): OverlayDrawing => ({
  sourceId: id,
  source: { type: 'vector', url, attribution },
  layers: styleLayers.map((layer) => ({ ...layer, id: `${id}-${layer.id}`, source: id }) as LayerSpecification),
});

// Features

const isPolygon: FilterSpecification = ['match', ['geometry-type'], ['Polygon', 'MultiPolygon'], true, false];
/**
 * Without this filter the circle layer would also mark the vertices of lines and polygons.
 */
const isPoint: FilterSpecification = ['match', ['geometry-type'], ['Point', 'MultiPoint'], true, false];

function drawFeatures(id: string, { _geoJson, options }: GeoJsonOverlay): OverlayDrawing {
  // Until there are features, an empty collection lets the source and its layers exist, so later
  // ones need just new data.
  const data: GeoJSONSourceSpecification['data'] = _geoJson ?? { type: 'FeatureCollection', features: [] };
  // The line layer has no filter, so it draws the outlines of polygons as well. Colours and radius
  // come from the feature's own properties, with the last value of each `coalesce` where one is
  // missing.
  const layers: LayerSpecification[] = [
    {
      id: `${id}-fill`,
      type: 'fill',
      source: id,
      filter: isPolygon,
      paint: { 'fill-color': ['coalesce', ['get', 'fillColor'], '#f97316'], 'fill-opacity': 0.35 },
    },
    {
      id: `${id}-line`,
      type: 'line',
      source: id,
      paint: { 'line-color': ['coalesce', ['get', 'stroke'], '#ef4444'], 'line-width': 2 },
    },
    {
      id: `${id}-pt`,
      type: 'circle',
      source: id,
      filter: isPoint,
      paint: {
        'circle-color': ['coalesce', ['get', 'fillColor'], '#f97316'],
        'circle-radius': ['coalesce', ['get', 'radius'], 5],
        'circle-stroke-color': ['coalesce', ['get', 'stroke'], '#111111'],
        'circle-stroke-width': 1,
      },
    },
  ];
  // Added last, so that the labels lie above the shapes.
  if (options._labelField) layers.push(drawLabels(id, options._labelField, options._labelColor));
  return { sourceId: id, source: { type: 'geojson', data }, layers };
}

/**
 * The text grows from 9 at zoom 5 to 12 at zoom 10, so it is 10.2 at zoom 7, and it stays at the
 * end values outside that range.
 */
const drawLabels = (id: string, field: string, color = '#b45309'): LayerSpecification => ({
  id: `${id}-label`,
  type: 'symbol',
  source: id,
  layout: {
    'symbol-placement': 'point',
    'text-field': ['get', field],
    'text-font': ['noto_sans_regular'],
    'text-size': ['interpolate', ['linear'], ['zoom'], 5, 9, 10, 12],
    'text-optional': true,
  },
  paint: {
    'text-color': color,
    'text-halo-color': 'rgba(255,255,255,0.45)',
    'text-halo-width': 0.8,
    'text-halo-blur': 1,
  },
});
