/** How the map answers to a wheel, a pinch and a drag. */
import type { MapView } from '../map-view';

/** Slower zooming and a longer glide than the renderer's own. */
export function applyGestureSensitivity(map: MapView): void {
  try {
    map.scrollZoom.setZoomRate(1 / 155);
    map.scrollZoom.setWheelZoomRate(1 / 700);
    map.touchZoomRotate.setZoomRate(0.7);
    if (map.dragPan.isEnabled()) {
      map.dragPan.disable();
      map.dragPan.enable({ linearity: 0.25, maxSpeed: 900, deceleration: 3400 });
    }
  } catch (error) {
    console.warn('[map] gesture sensitivity', error);
  }
}
