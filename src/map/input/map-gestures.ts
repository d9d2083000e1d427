/**
 * How the map answers to a wheel, a pinch, a drag and the keys. Several parts of the app hold gestures back, some at the
 * same time; the map has those that all of them leave.
 */
import { moduleState } from '../../core/module-state';
import { currentMap, type MapView } from '../map-view';

const held = moduleState(() => ({
  /** The middle of the map stays where it is: it can only be zoomed. */
  centre: false,
  /** The finger draws or drags something else. */
  drag: false,
  /** After a tap, one finger that is dragged would zoom the map. */
  touchZoom: false,
}));

const glide = { linearity: 0.25, maxSpeed: 900, deceleration: 3400 };

export const isDragHeld = (): boolean => held.drag;

export function holdGestures(change: Partial<typeof held>): void {
  const map = currentMap();
  if (change.centre !== undefined && change.centre !== held.centre) map?.scrollZoom.disable(); // it keeps its centre
  Object.assign(held, change);
  if (map) applyGestures(map);
}

type Gesture = { isEnabled(): boolean; disable(): void };

/** What is as wanted isn't touched: a gesture under way goes on. */
function setGesture<Options>(gesture: Gesture & { enable(options: Options): void }, on: boolean, options: Options) {
  if (gesture.isEnabled() === on) return;
  if (on) gesture.enable(options);
  else gesture.disable();
}

export function applyGestures(map: MapView): void {
  try {
    const around = held.centre ? ({ around: 'center' } as const) : undefined;
    setGesture(map.dragPan, !held.centre && !held.drag, glide);
    setGesture(map.dragRotate, !held.centre, undefined);
    setGesture(map.keyboard, !held.centre, undefined);
    setGesture(map.scrollZoom, true, around);
    if (held.centre) map.touchZoomRotate.disableRotation();
    else map.touchZoomRotate.enableRotation();
    if (held.touchZoom) map.touchZoomRotate.disable();
    else map.touchZoomRotate.enable(around);
    map.touchPitch.enable();
  } catch (error) {
    console.warn('[map] gestures', error);
  }
}

/** For a new map: slower zooming and a longer glide than the renderer's own. */
export function installGestures(map: MapView): void {
  map.scrollZoom.setZoomRate(1 / 155);
  map.scrollZoom.setWheelZoomRate(1 / 700);
  map.touchZoomRotate.setZoomRate(0.7);
  map.dragPan.disable();
  applyGestures(map);
}
