/** The single map of the page, and what is in sight of it. */
import type { AddLayerObject, EaseToOptions, FitBoundsOptions, FlyToOptions, Map as RendererMap } from 'maplibre-gl';
import { toLatLng } from '../core/geo/geo-helpers';
import type { PointInput } from '../core/geo/lat-lng';
import { moduleState } from '../core/module-state';
import type { BoundsLike, ViewBounds } from './lat-lng-bounds';

/** A layer object of the catalogue, which isn't drawn by itself. */
export type LayerFacade = {
  _onMap?: boolean;
  _visible?: boolean;
  addTo?(map: MapView): unknown;
  remove?(): unknown;
};

type Replaced = 'addLayer' | 'fitBounds' | 'flyTo' | 'getBounds' | 'panTo' | 'removeLayer' | 'setZoom';

/** The renderer's map, with operations that take the latitude first in place of some of its own. */
export interface MapView extends Omit<RendererMap, Replaced> {
  setView(centre: PointInput, zoom?: number | null, options?: { animate?: boolean }): MapView;
  panTo(centre: PointInput, options?: EaseToOptions): MapView;
  flyTo(target: PointInput | FlyToOptions, zoom?: number | null, options?: FlyToOptions): MapView;
  getBounds(): ViewBounds;
  fitBounds(bounds: BoundsLike, options?: FitBoundsOptions, mark?: object): MapView;
  setZoom(zoom: number): MapView;
  invalidateSize(): MapView;
  /** In CSS pixels. */
  getSize(): { x: number; y: number };
  whenReady(run: () => void): MapView;
  hasLayer(layer: LayerFacade | null | undefined): boolean;
  addLayer(layer: AddLayerObject | LayerFacade, before?: string): unknown;
  removeLayer(layer: string | LayerFacade): MapView;
  eachLayer(visit: (layer: LayerFacade) => void): MapView;
  /** In metres. */
  distance(a: PointInput, b: PointInput): number;
  _nativeAddLayer: RendererMap['addLayer'];
  _nativeRemoveLayer: RendererMap['removeLayer'];
}

const state = moduleState(() => ({ map: null as MapView | null }));

/** Null until the map is created. */
export const currentMap = (): MapView | null => state.map;

export function setCurrentMap(map: MapView | null): void {
  state.map = map;
}

/** The pixel of a point on the map; 0, 0 without a map. */
export function projectToScreen(map: Pick<MapView, 'project'> | null, point: PointInput): { x: number; y: number } {
  const { lat, lng } = toLatLng(point);
  const { x, y } = map?.project([lng, lat]) ?? { x: 0, y: 0 };
  return { x, y };
}

/** In CSS pixels. */
export function getMapContainerSize(map: Pick<MapView, 'getContainer'> | null): { x: number; y: number } {
  const container = map?.getContainer();
  return { x: container?.clientWidth ?? 0, y: container?.clientHeight ?? 0 };
}

/** Null without a map. */
export function getViewBounds(): { minLat: number; minLon: number; maxLat: number; maxLon: number } | null {
  try {
    const bounds = currentMap()?.getBounds();
    if (!bounds) return null;
    return {
      minLat: bounds.getSouth(),
      minLon: bounds.getWest(),
      maxLat: bounds.getNorth(),
      maxLon: bounds.getEast(),
    };
  } catch {
    return null; // A container without a size has no view.
  }
}
