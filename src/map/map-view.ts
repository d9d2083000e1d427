/** The single map of the page. */
import type { AddLayerObject, EaseToOptions, FitBoundsOptions, FlyToOptions, Map as RendererMap } from 'maplibre-gl';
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
