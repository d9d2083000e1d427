/** The tools that take clicks: markers, lines, areas, bearing lines, range rings and sectors. */
import { recordError } from '../../core/error-log';
import { haversineDistance, initialBearing, unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { wrapPoint } from '../../map/input/map-click';
import { showToast } from '../../ui/toasts';
import { openObjectEditor } from '../editor/edit-dialog';
import { newItemLook } from '../store/object-kinds';
import { isSamePlace } from './screen-line';
import { armTool, endDrawing, redrawSketch, resetDrawingTools, sketchTo } from './tool-control';
import { activeMode, neededPoints, sketch, type ToolMode } from './tool-state';
import { bearingStatusText, drawingStatusText, sketchReadout } from './tool-texts';

// Markers

export function placeMarkerOrClue(type: 'marker' | 'clue', latlng: LatLng): void {
  resetDrawingTools();
  openObjectEditor({ type, latlng, ...newItemLook(type) });
}

// Lines and areas

/** Done: opens the new item, or leaves a sketch that is too short for one. */
export function finishDrawnShape(): void {
  // Read before either way out clears the sketch. The points outlast that, because `endDrawing`
  // puts a new array in place of this one.
  const { activeTool: type, draftPoints: latlngs, pendingBufferRadius } = sketch;
  // Has to be asked while the tool is still armed, as the number depends on its `isArea`: 3 for
  // areas and buffers, 2 for lines. The reset lets Undo bring back a sketch that was too short.
  if (!type || latlngs.length < neededPoints()) {
    resetDrawingTools();
    return;
  }
  // From here the points belong to the new item, so they are not offered for Undo.
  endDrawing();
  if (type !== 'buffer') {
    openObjectEditor({ type, latlngs, ...newItemLook(type) });
  } else if (pendingBufferRadius) {
    void openBuffer(latlngs, pendingBufferRadius);
  } else {
    showToast(translateText('Set a buffer radius first'), { type: 'warn' });
  }
}

/**
 * Loaded when a buffer is first finished, so the other tools don't wait for it.
 */
const loadBufferModule = () => import('./buffer-ring');

/**
 * Builds the ring from the drawn points and opens it in the editor. The tool has already been left
 * when this starts, and the user may pick up another while the module loads. After a failure the
 * buffer tool is therefore armed again, with its points and radius, only if no tool is in use.
 */
async function openBuffer(points: LatLng[], radius: number): Promise<void> {
  let ring: LatLng[];
  try {
    const { coverWithBuffer } = await loadBufferModule();
    ring = coverWithBuffer(unwrapLine(points), radius);
  } catch (error) {
    recordError(error, 'buffer-geometry-load');
    showToast(translateText('Could not load the buffer tool.'), { type: 'error' });
    // The points are still good for another try.
    if (!activeMode()) armTool('buffer', { draftPoints: points, pendingBufferRadius: radius });
    return;
  }
  // The ring was computed from unwrapped longitudes, which may run past 180°; each point is
  // brought back into the normal range before it is stored.
  openObjectEditor({ type: 'buffer', latlngs: ring.map(wrapPoint), ...newItemLook('buffer') });
}

/**
 * Names no `steps`, so Undo takes the last entry of `draftPoints`, where `sketchTo` puts the
 * clicks.
 */
const shapeTool = (icon: string, shape: string, isArea: boolean): ToolMode => ({
  icon,
  shape,
  isArea,
  hint: drawingStatusText,
  click: sketchTo,
  finish: finishDrawnShape,
  readout: sketchReadout,
});

// Bearing lines, range rings and sectors

function addBearingPoint(point: LatLng): void {
  const [start] = sketch.measurePoints;
  // Without this, a double click on the start would finish a line of next to no length.
  if (start && isSamePlace(start, point)) return; // a double click
  sketch.measurePoints.push(point);
  if (!start) {
    redrawSketch('Now click a second point to set bearing and length');
    return;
  }
  // Empties `measurePoints` through the tool's `cancel`; `start` and `point` are held here and
  // stay usable.
  endDrawing();
  openObjectEditor({
    type: 'bearing',
    latlng: start,
    latlngs: [start, point],
    ...newItemLook('bearing'),
    bearing: initialBearing(start, point).toFixed(1),
    length: haversineDistance(start, point).toFixed(0),
  });
}

function placeRings(latlng: LatLng): void {
  // Both are set to null by the reset, so they are read first.
  const { pendingSector, pendingRingRadii: customRadii } = sketch;
  resetDrawingTools();
  // The sector's own values come last, so that they win over those of the default look.
  if (pendingSector) openObjectEditor({ type: 'sector', latlng, ...newItemLook('sector'), ...pendingSector });
  else openObjectEditor({ type: 'range', latlng, ...newItemLook('range'), customRadii });
}

/**
 * For the shape tools the key is more than a name: `finishDrawnShape` passes it on as the type of
 * the new item. `highlight` drops the readout, so its hint stays in the bar while the pointer
 * moves.
 */
export const shapeTools: Record<string, ToolMode> = {
  marker: {
    icon: 'marker',
    hint: () => 'Click to place a marker',
    click: (point) => placeMarkerOrClue('marker', point),
  },
  clue: {
    icon: 'clue',
    hint: () => 'Click to place a clue marker',
    click: (point) => placeMarkerOrClue('clue', point),
  },
  line: shapeTool('line', 'line', false),
  'assignment-line': shapeTool('line', 'line', false),
  polygon: shapeTool('polygon', 'polygon', true),
  'assignment-area': shapeTool('polygon', 'polygon', true),
  highlight: { ...shapeTool('highlight', 'highlight', true), readout: undefined },
  buffer: shapeTool('buffer', 'buffer shape', true),
  bearing: {
    icon: 'bearing',
    hint: bearingStatusText,
    click: addBearingPoint,
    // `endDrawing` doesn't touch `measurePoints`, so they are dropped here. A new array is
    // assigned, since the Undo of `resetDrawingTools` may still hold the old one.
    cancel: () => {
      sketch.measurePoints = [];
    },
  },
  range: {
    // A getter, because one tool serves both rings and sectors, and which it is becomes known only
    // when it is armed.
    get icon() {
      return sketch.pendingSector ? 'tb_sector' : 'range';
    },
    hint: () => (sketch.pendingSector ? 'Click center point for sector' : 'Click center point for range rings'),
    click: placeRings,
  },
};
