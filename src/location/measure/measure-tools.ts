/** The tools that measure on the map. What they have measured stays there until it is dismissed. */
import { formatBearingInReference, northReferenceShortLabels, northReferencesInOrder } from '../../core/geo/angles';
import { computePolygonArea, formatAreaResult } from '../../core/geo/areas';
import { formatDistance } from '../../core/geo/distances';
import { haversineDistance, initialBearing, lineLength } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { floors } from '../../map/drawing/floors';
import { drawTopLine } from '../../map/drawing/top-layers';
import { transientLayers } from '../../map/map-hooks';
import { startAdd } from '../../objects/drawing/drawing-tools';
import { isSamePlace } from '../../objects/drawing/screen-line';
import { endDrawing, redrawSketch, resetDrawingTools } from '../../objects/drawing/tool-control';
import { addToolModes, neededPoints, sketch, type ToolMode } from '../../objects/drawing/tool-state';
import { bearingStatusText, drawingStatusText } from '../../objects/drawing/tool-texts';
import { showMeasureProfile } from '../location-hooks';
import { showMeasureResult } from './measure-result';

/**
 * `tool` is the key into `results`, and the points stand in the order of the clicks.
 */
type Measurement = { tool: string; points: LatLng[] };

/**
 * The last completed measurement. It goes with the first point of a new one, or when it is
 * dismissed.
 */
const state = moduleState(() => ({ finished: null as Measurement | null }));

const color = '#a855f7';
const line = { 'line-color': color, 'line-width': 2, 'line-dasharray': [6, 4] };

// Results

const distanceText = (points: LatLng[]): string =>
  translateText('Distance: {distance}', { distance: formatDistance(lineLength(points)) });

/**
 * Uses the first two points only. There is one bearing for each north, to one decimal, and the
 * distance follows on a line of its own.
 */
function bearingText([from, to]: LatLng[]): string {
  const bearing = initialBearing(from, to);
  const bearings = northReferencesInOrder().map(
    (north) => `${northReferenceShortLabels[north]}: ${formatBearingInReference(bearing, from, north, 1)}`,
  );
  return `${bearings.join('  |  ')}\n${distanceText([from, to])}`;
}

/**
 * There is no entry for 'measure-profile', so `resultText` gives an empty text for it and the bar
 * stays hidden.
 */
const results: Record<string, (points: LatLng[], isFinished: boolean) => string> = {
  'measure-dist': (points, isFinished) =>
    isFinished
      ? translateText('Total distance: {distance}', { distance: formatDistance(lineLength(points)) })
      : distanceText(points),
  'measure-bearing': bearingText,
  'measure-area': (points) => formatAreaResult(computePolygonArea(points)),
};

/**
 * Goes by the prefix, so the name of a further measuring tool has to start with it too.
 */
const isMeasuring = (): boolean => sketch.activeTool?.startsWith('measure-') ?? false;

/** The result so far, or that of the last measurement. */
function resultText(): string {
  const { activeTool: tool, measurePoints: points } = sketch;
  // An active measuring tool hides the finished result, even before its first point.
  const current = tool && isMeasuring() ? { tool, points } : state.finished;
  const hasResult = current !== null && current.points.length >= (current.tool === 'measure-area' ? 3 : 2);
  // Told apart by identity: a running measurement is a new object here and never equals the stored
  // one. That is what turns "Distance" into "Total distance" at the end.
  return hasResult ? (results[current.tool]?.(current.points, current === state.finished) ?? '') : '';
}

/** With its line, also after a change of the basemap. */
export function showMeasurement(): void {
  showMeasureResult(resultText());
  // While a tool is active, the sketch shows the line. Both calls below then get an empty list,
  // which takes the finished shape off the map. They also both run for a finished one, so that a
  // distance clears the area before it, and the other way round.
  const finished = isMeasuring() ? null : state.finished;
  const isArea = finished?.tool === 'measure-area';
  drawTopLine(floors.paths + 1, 'gl-measure', finished && !isArea ? finished.points : [], line);
  drawTopLine(floors.paths, 'gl-measure-persist', finished && isArea ? finished.points : [], line, {
    'fill-color': color,
    'fill-opacity': 0.15,
  });
}

// Tools

/** A new measurement takes the place of the last one. */
function addMeasurePoint(point: LatLng): void {
  // Comes before `showMeasurement`, as does the push, since that works from both.
  state.finished = null;
  sketch.measurePoints.push(point);
  showMeasurement();
  redrawSketch();
}

function addBearingPoint(point: LatLng): void {
  // Read before the new point is stored, so it is empty at the first click and tells at the end
  // whether this was the second. With clicks on a, a and c, the first is kept, the second is
  // skipped and the third finishes.
  const [start] = sketch.measurePoints;
  if (start && isSamePlace(start, point)) return; // a double click
  addMeasurePoint(point);
  if (start) finishMeasure();
}

/** Done: keeps the result, or leaves a measurement that is too short for one. */
function finishMeasure(): void {
  // Taken before the drawing ends, because no tool is active afterwards, and `showMeasurement`
  // shows a finished result only then.
  const { activeTool: tool, measurePoints: points } = sketch;
  if (!tool || points.length < neededPoints()) {
    resetDrawingTools();
    return;
  }
  endDrawing();
  state.finished = { tool, points };
  showMeasurement();
}

/** Draws the line to the end, and shows how the ground rises and falls along it. */
function finishProfile(): void {
  // The array is kept to compare with afterwards. If the line was too short, `finishMeasure`
  // hasn't stored this array, and no profile is asked for.
  const points = sketch.measurePoints;
  finishMeasure();
  if (state.finished?.points === points) void showMeasureProfile(points);
}

/** The way to the pointer, the length up to it, and its bearing from two norths. */
function measureReadout(pointer: LatLng): string {
  // The pointer counts as if it had been clicked: with 1.11 km drawn and the pointer 765 m on, the
  // total reads 1.88 km. Before the first point there is nothing to measure from, so the text is
  // empty.
  const points = sketch.measurePoints;
  const last = points.at(-1);
  if (!last) return '';
  const bearing = initialBearing(last, pointer);
  const bearings = northReferencesInOrder()
    .slice(0, 2)
    .map((north) => `${north.charAt(0).toUpperCase()}N: ${formatBearingInReference(bearing, last, north)}`);
  return translateText('Seg: {formatDist}  Total: {formatDist2}  {brngTxt}', {
    formatDist: formatDistance(haversineDistance(last, pointer)),
    formatDist2: formatDistance(lineLength([...points, pointer])),
    brngTxt: bearings.join('  '),
  });
}

/**
 * What the tools share. The details are spread last and so replace a default, even with undefined:
 * that is how the bearing tool loses its `finish`.
 */
const measureTool = (icon: string, details: Partial<ToolMode> & Pick<ToolMode, 'hint'>): ToolMode => ({
  icon,
  click: addMeasurePoint,
  finish: finishMeasure,
  pointsChanged: showMeasurement,
  result: resultText,
  cancel: () => {
    // A new array instead of emptying the old one, which may still be held as the finished
    // measurement.
    sketch.measurePoints = [];
    showMeasurement();
  },
  ...details,
});

const hasStarted = (): boolean => sketch.measurePoints.length > 0;
const pointsHint = (): string =>
  hasStarted() ? drawingStatusText() : translateText('Click to add points · Double-click to finish');

addToolModes({
  'measure-dist': measureTool('distance', { hint: pointsHint, shape: 'measurement', readout: measureReadout }),
  'measure-area': measureTool('area', { hint: pointsHint, shape: 'area', isArea: true }),
  'measure-bearing': measureTool('bearing', {
    hint: () => (hasStarted() ? bearingStatusText() : translateText('Click point 1, then point 2')),
    click: addBearingPoint,
    finish: undefined, // the second point ends it
  }),
  'measure-profile': measureTool('profile', {
    hint: () =>
      hasStarted() ? drawingStatusText() : translateText('Draw a line · Double-click to finish and generate profile'),
    shape: 'profile',
    finish: finishProfile,
    readout: measureReadout,
  }),
});

export const measureDistance = (): Promise<void> => startAdd('measure-dist');
export const measureBearing = (): Promise<void> => startAdd('measure-bearing');
export const measureProfile = (): Promise<void> => startAdd('measure-profile');
export const measureArea = (): Promise<void> => startAdd('measure-area');

/** Ends measuring and takes the last measurement off the map. */
export function dismissMeasure(): void {
  // Cleared first, so that the last call finds nothing to show. The tools are reset only when one
  // of these is active, which leaves another kind of drawing alone.
  state.finished = null;
  if (isMeasuring()) resetDrawingTools();
  showMeasurement();
}

/** In other units. */
export function refreshMeasurement(): void {
  // Only points are stored, never formatted text, so showing them again is enough to bring in the
  // new units.
  showMeasurement();
  if (isMeasuring()) redrawSketch();
}

transientLayers.add(showMeasurement);
