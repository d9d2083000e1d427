/** Strokes, circles and points that are drawn by dragging on the map's canvas. */
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { suppressNextMapClick } from '../../map/input/map-click';
import { clientPointToLatLng } from '../../map/input/map-input';
import { isMovingMarker } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { findDraftVertex } from './drafts';
import { isDragPanLocked, setDragPanLock, setMapCursor, setTouchZoomLock } from './map-hold';
import { redrawSketch } from './tool-control';
import { activeMode, activeTool, sketch, toolCursor } from './tool-state';

/** A drag under way. */
type Gesture = {
  pointerId: number;
  move(event: PointerEvent): void;
  end(event: PointerEvent): void;
  /** The browser or a second finger took the pointer away. */
  cancel(): void;
  /**
   * True for a drag that draws. A second finger drops such a drag, while a dragged point stays
   * under way.
   */
  isStroke: boolean;
};

const state = moduleState(() => ({ gesture: null as Gesture | null }));

const pointOf = ({ clientX, clientY }: PointerEvent): LatLng | null => clientPointToLatLng(clientX, clientY);

/** Listens on the map's place in the page, since the first press can come before the map. */
export function installDraftGestures(): void {
  const listen = (type: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel', answer: typeof startGesture) =>
    document.getElementById('map3d')?.addEventListener(type, (event) => {
      // The map is looked up at each event, so one created later works too. Presses on elements
      // lying over the canvas bubble up to here and are passed over.
      if (event.target === currentMap()?.getCanvas()) answer(event);
    });
  listen('pointerdown', startGesture);
  listen('pointermove', (event) => {
    if (!state.gesture) showHandleCursor(event);
    else if (event.pointerId === state.gesture.pointerId) state.gesture.move(event);
  });
  listen('pointerup', (event) => leaveGesture(event)?.end(event));
  listen('pointercancel', (event) => leaveGesture(event)?.cancel());
}

/**
 * Clears the state before the caller runs end or cancel, so a gesture is finished once. For any
 * other pointer it returns null and leaves the locks alone.
 */
function leaveGesture({ pointerId }: PointerEvent): Gesture | null {
  const { gesture } = state;
  if (gesture?.pointerId !== pointerId) return null;
  state.gesture = null;
  setTouchZoomLock(false);
  return gesture;
}

function startGesture(event: PointerEvent): void {
  if (state.gesture) {
    // A second finger wants to move the map.
    setTouchZoomLock(false);
    if (state.gesture.isStroke) {
      state.gesture.cancel();
      state.gesture = null;
    }
    return;
  }
  if (!event.isPrimary || event.button !== 0 || isMovingMarker()) return;
  // Existing points go first: a press on a handle moves it instead of beginning a new stroke
  // there.
  state.gesture = startVertexDrag(event) ?? startStroke(event);
  if (!state.gesture) return;
  setTouchZoomLock(true);
  try {
    // With the pointer captured, its moves and its release still reach the canvas when it leaves
    // the map.
    currentMap()?.getCanvas().setPointerCapture(event.pointerId);
  } catch {
    // The finger is up again.
  }
}

// Points

const vertexAt = ({ clientX, clientY }: PointerEvent): ReturnType<typeof findDraftVertex> => {
  // Handles are searched in canvas pixels: a client x of 150 on a canvas that begins at 50 becomes
  // 100.
  const box = currentMap()?.getCanvas().getBoundingClientRect();
  return box ? findDraftVertex(clientX - box.left, clientY - box.top) : null;
};

function showHandleCursor(event: PointerEvent): void {
  if (event.pointerType !== 'mouse' || event.buttons !== 0 || !activeTool()) return;
  setMapCursor(vertexAt(event) ? 'grab' : toolCursor());
}

function startVertexDrag(event: PointerEvent): Gesture | null {
  const vertex = vertexAt(event);
  if (!vertex) return null;
  const { points, index } = vertex;
  // The tool may already hold the map still for its strokes, so the end of the drag restores this
  // state instead of simply unlocking.
  const wasLocked = isDragPanLocked();
  const tool = activeTool();
  let hasMoved = false;
  setDragPanLock(true);
  setMapCursor('grabbing');
  // Also serves as cancel, so an interrupted drag leaves the point where it was last moved to.
  const end = () => {
    // Another tool has set its own lock and cursor.
    if (activeTool() !== tool) return;
    setDragPanLock(wasLocked);
    setMapCursor(toolCursor());
    // A press without movement stays an ordinary click. Only a real drag has a click to suppress.
    if (!hasMoved) return;
    suppressNextMapClick();
    activeMode()?.pointsChanged?.(false);
    redrawSketch();
  };
  return {
    pointerId: event.pointerId,
    isStroke: false,
    move(moved) {
      const point = pointOf(moved);
      if (!point || activeTool() !== tool) return;
      hasMoved = true;
      // The list is the sketch's own, not a copy, so replacing the entry changes the drawing
      // itself.
      points[index] = point;
      activeMode()?.pointsChanged?.(true);
      redrawSketch();
    },
    end,
    cancel: end,
  };
}

// Strokes and circles

function startStroke(event: PointerEvent): Gesture | null {
  const start = pointOf(event);
  const tool = activeTool();
  // Tools without a press handler, or a press off the map, give no gesture, and the map handles
  // the drag.
  const press = start && activeMode()?.press?.(start);
  if (!press) return null;
  const cancel = () => {
    if (activeTool() !== tool) return;
    // Only the stroke under way is dropped. Finished strokes are kept in freehandStrokes.
    sketch.draftPoints = [];
    redrawSketch();
  };
  return {
    pointerId: event.pointerId,
    isStroke: true,
    move(moved) {
      const point = pointOf(moved);
      if (point && activeTool() === tool) press.move(point);
    },
    end(released) {
      const point = pointOf(released);
      // A release off the map has no end point, so the stroke is given up. After a change of tool,
      // cancel does nothing either.
      if (point && activeTool() === tool) press.end(point);
      else cancel();
    },
    cancel,
  };
}
