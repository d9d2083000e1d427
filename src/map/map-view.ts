/** The single map of the page. */
import type { LatLng } from '../core/geo/lat-lng';
import { moduleState } from '../core/module-state';

/** The operations of the map that other modules call. */
export interface MapView {
  getCenter(): LatLng;
  getZoom(): number;
  setView(centre: LatLng, zoom: number, options?: { animate?: boolean }): void;
  flyTo(target: { center: [longitude: number, latitude: number]; zoom: number; essential?: boolean }): void;
}

const state = moduleState(() => ({ map: null as MapView | null }));

/** Null until the map is created. */
export const currentMap = (): MapView | null => state.map;

export function setCurrentMap(map: MapView): void {
  state.map = map;
}
