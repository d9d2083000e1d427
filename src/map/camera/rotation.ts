/**
 * Rotating and tilting the map by touch, mouse and trackpad, and the compass button: its icon points north, dragging it
 * turns the map, a tap turns north up.
 */
import { moduleState } from '../../core/module-state';
import { applyGestures } from '../input/map-gestures';
import { endHeadingUp } from '../map-hooks';
import { currentMap, type MapView } from '../map-view';

/** Degrees for each pixel of a sideways swipe on a trackpad. */
const trackpadRate = 0.4;
/** In degrees: half a pixel at the icon's edge. */
const finestTurn = 2.5;
/** In pixels; a shorter drag of the compass is a tap. */
const tapDistance = 8;

type CompassDrag = { pointerId: number; x: number; y: number; centreX: number; centreY: number; bearing: number };

const state = moduleState(() => ({
  /** In degrees; it grows beyond a full turn, so that the icon never spins the long way round. */
  compassIconAngle: null as number | null,
  compassDrag: null as CompassDrag | null,
  shownBearing: 0,
  /** The canvases and compass buttons that have their listeners. */
  equipped: new WeakSet<HTMLElement>(),
}));

const findCompassButton = (): HTMLElement | null => document.getElementById('mapRotateBtn');

/** True the first time an element is asked about. */
function isNew(element: HTMLElement): boolean {
  if (state.equipped.has(element)) return false;
  state.equipped.add(element);
  return true;
}

export function enableRotationGestures(map: MapView): void {
  applyGestures(map);
  const canvas = map.getCanvas();
  if (isNew(canvas)) canvas.addEventListener('wheel', rotateByTrackpad, { passive: false });
}

function rotateByTrackpad(event: WheelEvent): void {
  const map = currentMap();
  if (!map?.dragRotate.isEnabled()) return;
  const { deltaX, deltaY } = event;
  // A pinch on a trackpad arrives as a wheel event with Ctrl; it zooms, and so does a mostly vertical swipe.
  if (event.ctrlKey || Math.abs(deltaX) < Math.max(1.5, 0.85 * Math.abs(deltaY))) return;
  if (event.cancelable) event.preventDefault();
  event.stopPropagation(); // or the renderer zooms at the same time
  map.setBearing(map.getBearing() - trackpadRate * deltaX, { originalEvent: event });
}

/** The turn from one angle to another the short way round, -180 to 180 degrees. */
function shortestTurn(from: number, to: number): number {
  const turn = (to - from) % 360;
  if (turn > 180) return turn - 360;
  return turn < -180 ? turn + 360 : turn;
}

export function updateRotateButton(): void {
  const bearing = currentMap()?.getBearing() ?? 0;
  state.shownBearing = bearing;
  const angle = state.compassIconAngle ?? -bearing;
  state.compassIconAngle = angle + shortestTurn(angle, -bearing);

  const button = findCompassButton();
  const icon = button?.querySelector<HTMLElement>('.map-rotate-ico');
  if (icon) icon.style.transform = `rotate(${state.compassIconAngle}deg)`;
  const isNorthUp = Math.abs(shortestTurn(0, bearing)) <= 0.5;
  button?.classList.toggle('visible', state.compassDrag !== null || !isNorthUp);
}

export function installRotateButton(map: MapView): void {
  const button = findCompassButton();
  if (!button || !isNew(button)) return;
  // With the map's own frame, and only as finely as one can see: each change costs the browser a new style and layers.
  map.on('render', () => {
    const bearing = map.getBearing();
    const turn = Math.abs(shortestTurn(state.shownBearing, bearing));
    if (turn > finestTurn || (bearing === 0 && turn > 0)) updateRotateButton();
  });
  map.on('idle', updateRotateButton);
  button.addEventListener('pointerdown', startCompassDrag);
  button.addEventListener('pointermove', dragCompass);
  button.addEventListener('pointerup', endCompassDrag);
  button.addEventListener('pointercancel', endCompassDrag);
  button.addEventListener('click', turnNorthUpByKey);
  updateRotateButton();
}

function startCompassDrag(event: PointerEvent): void {
  const map = currentMap();
  if (!map || state.compassDrag || (event.pointerType === 'mouse' && event.button !== 0)) return;
  const button = event.currentTarget as HTMLElement;
  const box = button.getBoundingClientRect();
  endHeadingUp();
  state.compassDrag = {
    pointerId: event.pointerId,
    x: event.clientX,
    y: event.clientY,
    centreX: box.x + box.width / 2,
    centreY: box.y + box.height / 2,
    bearing: map.getBearing(),
  };
  try {
    button.setPointerCapture(event.pointerId);
  } catch {
    // The compass then follows the pointer only while it is over the button.
  }
  event.preventDefault();
}

function dragCompass(event: PointerEvent): void {
  const drag = state.compassDrag;
  if (drag?.pointerId !== event.pointerId) return;
  const angleAt = (x: number, y: number): number => Math.atan2(y - drag.centreY, x - drag.centreX);
  const turn = angleAt(event.clientX, event.clientY) - angleAt(drag.x, drag.y);
  currentMap()?.setBearing(drag.bearing + (turn * 180) / Math.PI);
  if (event.cancelable) event.preventDefault();
}

function endCompassDrag(event: PointerEvent): void {
  const drag = state.compassDrag;
  if (drag?.pointerId !== event.pointerId) return;
  state.compassDrag = null;
  try {
    (event.currentTarget as HTMLElement).releasePointerCapture(event.pointerId);
  } catch {
    // It wasn't captured.
  }
  if (Math.hypot(event.clientX - drag.x, event.clientY - drag.y) < tapDistance) {
    currentMap()?.setBearing(0);
    ignoreNextClick();
  }
  updateRotateButton();
}

/** The button is gone when the click of its tap comes, which would go to what lies under it. */
function ignoreNextClick(): void {
  const ending = new AbortController();
  const ignore = (event: MouseEvent) => {
    if (event.detail === 0) return; // a key
    event.stopPropagation();
    ending.abort();
  };
  window.addEventListener('click', ignore, { capture: true, signal: ending.signal });
  setTimeout(() => ending.abort(), 500);
}

/** A pointer's click has a count, and its press is handled above. */
function turnNorthUpByKey(event: MouseEvent): void {
  if (event.detail !== 0) return;
  endHeadingUp();
  currentMap()?.setBearing(0);
}
