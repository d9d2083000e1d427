/**
 * The layers that can be on the map, as small objects that say what a layer is and whether it is on. They draw nothing:
 * the style of the basemap and the redraw of the overlays read them.
 */
import type { FeatureCollection, GeoJSON } from 'geojson';
import type { LayerSpecification } from 'maplibre-gl';
import type { OverlayStateEntry } from '../../core/settings/settings';
import type { MapView } from '../map-view';

export type TileLayerOptions = {
  /** 0 to 1. */
  opacity: number;
  /** The highest zoom with tiles of its own; above it the map stretches them. */
  maxNativeZoom: number;
  maxZoom: number;
  minZoom?: number;
  attribution: string;
  crossOrigin?: string | boolean;

  _isArcgisDynamic?: boolean;
  _arcgisService?: string;
  /** The visible sublayers, such as `show:1,2,3`. */
  _arcgisLayers?: string;
  /** JSON of the sublayers with their symbols. */
  _arcgisDrawing?: string;

  _isWms?: boolean;
  _customId?: string;
  _wmsUrl?: string;
  _wmsLayers?: string;
  _wmsFormat?: string;

  /** Drawn from elevation data where that can be reached. */
  _demHillshade?: boolean;
  /** The address gets the hour. */
  _hourly?: boolean;
  /** In ms: after it the map asks for new tiles, whose address gets the time. */
  _renewal?: number;

  _isArchiveOverlay?: boolean;
  _isVectorArchiveOverlay?: boolean;
  _vectorTileUrl?: string;
  /** What a vector archive draws, with the ids of its style. */
  _styleLayers?: LayerSpecification[];
  _isSlopeCompute?: boolean;
  computeMode?: string;
  /** Drawn above the shade that keeps the map dark in red light. */
  _isGlowing?: boolean;
};

export type GeoJsonOverlayOptions = {
  opacity: number;
  attribution?: string;
  /** The property that labels each feature. */
  _labelField?: string;
  _labelColor?: string;
};

type LayerObject<Options extends { opacity: number }> = {
  options: Options;
  /** Translated. */
  _name?: () => string;
  /** For an overlay whose switch and opacity are kept elsewhere than in the settings. */
  _keepState?: (change: OverlayStateEntry) => void;
  _visible: boolean;
  _onMap: boolean;
  /** Runs each time the layer is put on the map. */
  _onAddHook: (() => unknown) | null;
  addTo(map: MapView): LayerObject<Options>;
  remove(): LayerObject<Options>;
  removeFrom(map?: MapView): LayerObject<Options>;
  setOpacity(opacity: number): LayerObject<Options>;
  getOpacity(): number;
  setStyle(style?: unknown): LayerObject<Options>;
  on(event: string, listener: () => void): LayerObject<Options>;
  off(event: string, listener?: () => void): LayerObject<Options>;
  once(event: string, listener: () => void): LayerObject<Options>;
  redraw(): LayerObject<Options>;
  getMaplibreMap(): null;
};

export type TileLayer = LayerObject<TileLayerOptions> & {
  /** With `{z}`, `{x}` and `{y}` or `{bbox-epsg-3857}`, perhaps `{s}` and `{r}`; empty for ArcGIS exports. */
  _url: string;
  _listeners: Record<string, never>;
};

export type GeoJsonOverlay = LayerObject<GeoJsonOverlayOptions> & {
  _geoJson: FeatureCollection | null;
  _isGeoJsonOverlay: true;
  /** Set by the redraw of the overlays: passes a new opacity on to what is drawn. */
  _applyOpacity?: (opacity: number) => void;
  clearLayers(): GeoJsonOverlay;
  addData(data: GeoJSON): GeoJsonOverlay;
};

function createLayerObject<Options extends { opacity: number }>(options: Options): LayerObject<Options> {
  const layer: LayerObject<Options> = {
    options,
    _visible: false,
    _onMap: false,
    _onAddHook: null,
    addTo() {
      layer._onMap = true;
      layer._visible = true;
      layer._onAddHook?.();
      return layer;
    },
    remove() {
      layer._onMap = false;
      layer._visible = false;
      return layer;
    },
    removeFrom: () => layer.remove(),
    setOpacity(opacity) {
      options.opacity = opacity;
      return layer;
    },
    getOpacity: () => options.opacity ?? 1,
    setStyle: () => layer,
    on: () => layer,
    off: () => layer,
    redraw: () => layer,
    once(event, listener) {
      if (event === 'load') setTimeout(() => runQuietly(listener));
      return layer;
    },
    getMaplibreMap: () => null,
  };
  return layer;
}

function runQuietly(run: () => void): void {
  try {
    run();
  } catch {
    // There is no load that could fail.
  }
}

export const createTileLayer = (url: string, options?: Partial<TileLayerOptions>): TileLayer =>
  Object.assign(
    createLayerObject<TileLayerOptions>({
      opacity: 1,
      maxNativeZoom: 19,
      maxZoom: 22,
      attribution: '',
      ...options,
    }),
    { _url: url, _listeners: {} },
  );

export function createGeoJsonOverlay(options?: Partial<GeoJsonOverlayOptions>): GeoJsonOverlay {
  const base = createLayerObject<GeoJsonOverlayOptions>({ opacity: 1, ...options });
  const overlay: GeoJsonOverlay = Object.assign(base, {
    _geoJson: null,
    _isGeoJsonOverlay: true as const,
    setOpacity(opacity: number) {
      overlay.options.opacity = opacity;
      overlay._applyOpacity?.(opacity);
      return overlay;
    },
    clearLayers() {
      overlay._geoJson = null;
      return overlay;
    },
    addData(data: GeoJSON) {
      if (data?.type !== 'FeatureCollection') return overlay;
      const features = [...(overlay._geoJson?.features ?? []), ...data.features];
      overlay._geoJson = overlay._geoJson ? { ...overlay._geoJson, features } : data;
      return overlay;
    },
  });
  return overlay;
}

export type ArcgisLayerOptions = Partial<TileLayerOptions> & {
  layers?: string;
  /** Made by `buildArcgisDynamicLayers`. */
  drawing?: unknown;
};

/** A map service that draws an image for each tile. */
export function createArcgisServiceLayer(
  service: string,
  { layers, drawing, ...options }: ArcgisLayerOptions = {},
): TileLayer {
  return createTileLayer('', {
    ...options,
    _isArcgisDynamic: true,
    _arcgisService: service,
    _arcgisLayers: layers,
    _arcgisDrawing: drawing ? JSON.stringify(drawing) : undefined,
  });
}

// Other names for the same

export const makeTileLayer = createTileLayer;
export const makeArcgisDynamicLayer = createArcgisServiceLayer;
