/** Arms and leaves the tools, and passes on what the user does with the one in use. */

import type { LatLng } from '../../core/geo/lat-lng';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import * as hooks from '../../map/map-hooks';
import { qConfirm } from '../../ui/dialogs';
import { pushUndoWithSnack } from '../../ui/undo-banner';
import { endAreaSelection } from '../store/item-hooks';
import { syncDraftLayers } from './draft-layers';
import { showDrawingStatus } from './drawing-bar';
import { setDoubleClickZoom, setDragPanLock, setMapCursor } from './map-hold';
import { isSamePlace } from './screen-line';
import { activeMode, activeTool, hasUnsavedStrokes, sketch, sketchMode, toolCursor, undoableSteps } from './tool-state';

const state = moduleState(() => ({ question: null as Promise<boolean> | null }));

/** Starts a tool, with what it already knows. */
export function armTool(name: string, start: Partial<typeof sketch> = {}): void {
  resetDrawingTools();
  endAreaSelection();
  Object.assign(sketch, start, { activeTool: name });
  activeMode()?.pointsChanged?.(false);
  showTool();
}

/** Sets up the map and the drawing bar for the tool in use, or for none. */
export function showTool(): void {
  setMapCursor(toolCursor());
  setDoubleClickZoom(!activeTool());
  setDragPanLock(activeMode()?.press !== undefined);
  redrawSketch();
  hooks.refreshDesktopState();
}

/** The app no longer waits for a point: the tool that was in use goes on. */
export function endPick(): void {
  const { pick } = sketch;
  if (!pick) return;
  sketch.pick = null;
  pick.cancel?.();
  showTool();
}

/** Leaves every drawing tool. An unfinished drawing can be had back with Undo. */
export function resetDrawingTools(): void {
  endPick();
  const { activeTool, ...drawn } = sketch;
  if (activeTool && undoableSteps().length > 0) {
    pushUndoWithSnack(translateText('Discarded drawing'), () => armTool(activeTool, drawn));
  }
  endDrawing();
}

/** As `resetDrawingTools`, when the drawing has become an item. */
export function endDrawing(): void {
  const mode = sketchMode();
  Object.assign(sketch, {
    activeTool: null,
    draftPoints: [],
    freehandStrokes: [],
    pendingBufferRadius: null,
    pendingRingRadii: null,
    pendingSector: null,
  });
  mode?.cancel?.();
  showTool();
}

/** To be awaited before another tool starts: false when the user would rather keep drawing. */
export async function leaveDrawingTool(): Promise<boolean> {
  endPick();
  if (hasUnsavedStrokes()) {
    state.question ??= askToKeepStrokes().finally(() => {
      state.question = null;
    });
    if (await state.question) return false;
  }
  resetDrawingTools();
  return true;
}

function askToKeepStrokes(): Promise<boolean> {
  const message = translatePlural(
    '{n} stroke has not been saved.',
    '{n} strokes have not been saved.',
    sketch.freehandStrokes.length,
  );
  return qConfirm(message, {
    title: translateText('Discard your sketch?'),
    okLabel: translateText('Keep drawing'),
    cancelLabel: translateText('Discard'),
  });
}

/** Shows the sketch and the hint of the tool in use. */
export function redrawSketch(text = activeMode()?.hint() ?? ''): void {
  syncDraftLayers();
  showDrawingStatus(text);
}

export function handleToolMapClick({ latlng }: { latlng: LatLng }): void {
  activeMode()?.click?.(latlng);
}

export function updateDrawingReadout(pointer: LatLng): void {
  const text = activeMode()?.readout?.(pointer);
  if (text) showDrawingStatus(text);
}

/** Adds a point: that of a click, or of the pointer moving with Shift held. */
export function sketchTo(point: LatLng): void {
  sketch.draftPoints.push(point);
  redrawSketch();
}

/** Ends a drawing with a double click, whose second click has added the last point again. */
export function finishTool(): boolean {
  const mode = activeMode();
  if (!mode?.finish || mode.press) return false;
  for (const points of [sketch.draftPoints, sketch.measurePoints]) {
    const [last, repeated] = points.slice(-2);
    if (repeated && isSamePlace(last, repeated)) points.pop();
  }
  mode.finish();
  return true;
}

/** Takes back the last stroke or point. */
export function undoToolStep(): void {
  undoableSteps().pop();
  activeMode()?.pointsChanged?.(false);
  redrawSketch();
}

export async function exitTool(): Promise<void> {
  if (sketch.pick) {
    endPick();
    return;
  }
  if (!(await leaveDrawingTool())) return;
  for (const id of ['btnMeasure', 'btnPointInfo', 'btnAdd']) document.getElementById(id)?.classList.remove('active');
}

export const finishActiveTool = (): unknown => activeMode()?.finish?.();

hooks.handleToolMapClick.connect(handleToolMapClick);
hooks.finishTool.connect(finishTool);
hooks.updateDrawingReadout.connect(updateDrawingReadout);
hooks.sketchTo.connect(sketchTo);
