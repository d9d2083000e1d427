/** The tool in use, the points it has collected, and the table of all tools. */

import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import * as hooks from '../../map/map-hooks';
import type { NewMapObject } from '../store/map-object';

type PendingSector = Required<Pick<NewMapObject, 'name' | 'b1' | 'b2' | 'outer' | 'inner'>>;

export const sketch = moduleState(() => ({
  /** The tool that draws or measures. */
  activeTool: null as string | null,
  /** Waits for a single point (`pick-point.ts`). Until it has one, that tool and its drawing rest. */
  pick: null as ToolMode | null,
  /** The line or area being drawn, or the stroke or circle under the finger. */
  draftPoints: [] as LatLng[],
  measurePoints: [] as LatLng[],
  routeWaypoints: [] as LatLng[],
  /** Finished strokes that aren't saved yet. */
  freehandStrokes: [] as LatLng[][],

  // What was asked for before drawing, in metres and degrees
  pendingBufferRadius: null as number | null,
  pendingRingRadii: null as number[] | null,
  pendingSector: null as PendingSector | null,
}));

/** What a tool does. All but the icon and the hint is left out where a tool has no use for it. */
export type ToolMode = {
  icon: string;
  /** The pointer over the map, if not a crosshair. */
  cursor?: string;
  /** What the drawing bar says. */
  hint(): string;
  /** Who says it where it isn't the app. */
  speaker?: string;
  /** Takes a click on the map. */
  click?(point: LatLng): void;
  /** Takes a drag from this point on: the tool is drawn by pressing, and the map stays where it is. */
  press?(start: LatLng): { move(point: LatLng): void; end(point: LatLng): void };
  /** Answers Done, and a double click unless the tool is drawn by pressing. */
  finish?(): unknown;
  /** The list that Undo takes the last entry from; otherwise the points being drawn, else those being measured. */
  steps?(): unknown[];
  /** Follows the start of the tool, Undo and each movement of a dragged point. */
  pointsChanged?(isDragging: boolean): void;
  /** What the drawing bar says while a mouse is at this point of the map. */
  readout?(pointer: LatLng): string;
  /** Drops what the tool has collected in places of its own. */
  cancel?(): void;
  /** An area is filled and has at least three points. */
  isArea?: boolean;
  /** What has been measured so far: it stands in the drawing bar where the screen is small. */
  result?(): string;
  /** What is being drawn, for `drawingStatusText`. */
  shape?: string;
};

const modes = new Map<string, ToolMode>();

/** For each feature that has tools on the map. */
export function addToolModes(added: Record<string, ToolMode>): void {
  for (const [name, mode] of Object.entries(added)) modes.set(name, mode);
}

/** What the next click on the map is for; null when it is for no tool. */
export const activeTool = (): string | null => (sketch.pick ? 'pick-point' : sketch.activeTool);

/** What draws the sketch, even while it rests. */
export const sketchMode = (): ToolMode | undefined => modes.get(sketch.activeTool ?? '');

export const activeMode = (): ToolMode | undefined => sketch.pick ?? sketchMode();

export const toolCursor = (): string => (activeTool() ? (activeMode()?.cursor ?? 'crosshair') : '');

/** The points that the tool in use is collecting. */
export const collectedPoints = (): LatLng[] =>
  sketch.draftPoints.length > 0 ? sketch.draftPoints : sketch.measurePoints;

export const hasUnsavedStrokes = (): boolean => sketch.freehandStrokes.length > 0;

export const undoableSteps = (): unknown[] => activeMode()?.steps?.() ?? collectedPoints();

export const neededPoints = (): number => (activeMode()?.isArea ? 3 : 2);

hooks.activeTool.connect(activeTool);
