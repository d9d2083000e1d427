/** Gives the renderer's map the operations that the app calls: latitude first, and layers that are objects. */
import type {
  AddLayerObject,
  FitBoundsOptions,
  FlyToOptions,
  LngLatLike,
  PaddingOptions,
  Map as RendererMap,
} from 'maplibre-gl';
import { toLatLng } from '../../core/geo/geo-helpers';
import { haversineDistance } from '../../core/geo/great-circle';
import type { PointInput } from '../../core/geo/lat-lng';
import { currentBaseLayer, overlayLayers } from '../basemaps/layer-catalogue';
import { boundsToArray, makeBounds } from '../lat-lng-bounds';
import { getMapContainerSize, type LayerFacade, type MapView } from '../map-view';

const easePerLevel = 90; // ms
const longestEase = 900;
const longestJump = 5; // zoom levels out; a longer one would show a blank map for a moment

const toLngLat = (point: unknown): LngLatLike => {
  const { lat, lng } = toLatLng(point);
  return [lng, lat];
};

const isCamera = (target: PointInput | FlyToOptions): target is FlyToOptions =>
  !Array.isArray(target) && ('center' in target || 'zoom' in target || 'bearing' in target);

const isStyleLayer = (layer: AddLayerObject | LayerFacade): layer is AddLayerObject =>
  'id' in layer && typeof layer.id === 'string' && 'type' in layer && typeof layer.type === 'string';

const isOnMap = (layer: LayerFacade | null | undefined): boolean => Boolean(layer?._onMap || layer?._visible);

const cameraOperations = (map: RendererMap, view: MapView): Partial<MapView> => {
  /** A panel covers the bars that the map keeps its middle above. */
  const beyondOwnPadding = (padding: PaddingOptions): PaddingOptions => {
    const { bottom = 0 } = map.getPadding();
    return { ...padding, bottom: Math.max(0, (padding.bottom ?? 0) - bottom) };
  };
  const native = { panTo: map.panTo, flyTo: map.flyTo, fitBounds: map.fitBounds, getBounds: map.getBounds };
  return {
    setView(centre, zoom, options) {
      const target = { center: toLngLat(centre), ...(zoom == null ? {} : { zoom }) };
      const levelsOut = zoom == null ? 0 : map.getZoom() - zoom;
      if (options?.animate) native.flyTo.call(map, target);
      else if (levelsOut > longestJump) {
        map.easeTo({ ...target, duration: Math.min(longestEase, Math.round(levelsOut * easePerLevel)) });
      } else map.jumpTo(target);
      return view;
    },
    panTo(centre, options) {
      native.panTo.call(map, toLngLat(centre), options);
      return view;
    },
    flyTo(target, zoom, options) {
      const camera = isCamera(target)
        ? target
        : { ...options, center: toLngLat(target), ...(zoom == null ? {} : { zoom }) };
      native.flyTo.call(map, camera);
      return view;
    },
    getBounds() {
      const bounds = native.getBounds.call(map);
      return makeBounds(bounds.getSouth(), bounds.getWest(), bounds.getNorth(), bounds.getEast());
    },
    fitBounds(bounds, options?: FitBoundsOptions, mark?: object) {
      const padding = typeof options?.padding === 'object' && beyondOwnPadding(options.padding);
      native.fitBounds.call(map, boundsToArray(bounds), { ...options, ...(padding && { padding }) }, mark);
      return view;
    },
    setZoom(zoom) {
      map.jumpTo({ zoom });
      return view;
    },
    invalidateSize() {
      map.resize();
      return view;
    },
  };
};

const layerOperations = (map: RendererMap, view: MapView): Partial<MapView> => ({
  _nativeAddLayer: map.addLayer.bind(map),
  _nativeRemoveLayer: map.removeLayer.bind(map),
  hasLayer: isOnMap,
  addLayer(layer, before) {
    if (isStyleLayer(layer)) return view._nativeAddLayer(layer, before);
    attempt(() => layer.addTo?.(view));
    return view;
  },
  removeLayer(layer) {
    attempt(() => {
      if (typeof layer !== 'string') layer.remove?.();
      else if (map.getLayer(layer)) view._nativeRemoveLayer(layer);
    });
    return view;
  },
  eachLayer(visit) {
    for (const layer of [currentBaseLayer(), ...overlayLayers.values()]) {
      if (layer && isOnMap(layer)) attempt(() => visit(layer));
    }
    return view;
  },
});

/** One layer's failure must not keep the others from their turn. */
function attempt(run: () => unknown): void {
  try {
    run();
  } catch (error) {
    console.warn('[map] layer', error);
  }
}

export function attachLatLngApi(map: RendererMap): MapView {
  const view = map as unknown as MapView;
  let hasLoaded = false;
  map.once('load', () => {
    hasLoaded = true;
  });
  return Object.assign(view, cameraOperations(map, view), layerOperations(map, view), {
    getSize: () => getMapContainerSize(view),
    distance: haversineDistance,
    whenReady(run: () => void) {
      if (hasLoaded) run();
      else map.once('load', run);
      return view;
    },
  });
}
