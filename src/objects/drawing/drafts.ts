/** What is being drawn, measured or planned, as lines with points that can be dragged. */
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { currentMap } from '../../map/map-view';
import { areaColor, highlightColor } from '../store/item-colors';
import { sketch, sketchMode } from './tool-state';

export type Draft = {
  /** Which list the points are in. */
  arr: 'draw' | 'measure' | 'route' | 'fd';
  points: LatLng[];
  color: string;
  /** The indices of the points that can be dragged. */
  handles: number[];
  radius?: number;
  isFilled?: boolean;
  /** The number of a freehand stroke. */
  stroke?: number;
};

const mostStrokeHandles = 60;
const reach = 18; // pixels each way, for a finger

const indicesOf = (points: LatLng[]): number[] => [...points.keys()];

/** On a long stroke, points spread evenly from the first to the last. */
export function freehandHandleSample(count: number): number[] {
  const shown = Math.min(count, mostStrokeHandles);
  return Array.from({ length: shown }, (_, i) => (count === shown ? i : Math.round((i * (count - 1)) / (shown - 1))));
}

export function shownDrafts(): Draft[] {
  const strokes = sketch.freehandStrokes.map(
    (points, stroke): Draft => ({
      arr: 'fd',
      stroke,
      points,
      color: areaColor,
      radius: 4,
      handles: freehandHandleSample(points.length),
    }),
  );
  const draft = activeDraft();
  const drafts = draft ? [...strokes, draft] : strokes;
  return sketch.pick ? drafts.map((resting) => ({ ...resting, handles: [] })) : drafts;
}

function activeDraft(): Draft | null {
  const { activeTool, draftPoints, measurePoints, routeWaypoints } = sketch;
  const mode = sketchMode();
  if (draftPoints.length > 0) {
    const color = activeTool === 'highlight' ? highlightColor : areaColor;
    const handles = mode?.press ? [] : indicesOf(draftPoints);
    return { arr: 'draw', points: draftPoints, color, handles, isFilled: mode?.isArea };
  }
  if (measurePoints.length > 0) {
    const handles = indicesOf(measurePoints);
    return { arr: 'measure', points: measurePoints, color: '#a855f7', handles, isFilled: mode?.isArea };
  }
  if (routeWaypoints.length === 0) return null;
  return { arr: 'route', points: routeWaypoints, color: '#2563eb', handles: indicesOf(routeWaypoints) };
}

/** The draggable point nearest to a place on the map's canvas, if one is in reach. */
export function findDraftVertex(x: number, y: number): { points: LatLng[]; index: number } | null {
  const map = currentMap();
  if (!map) return null;
  const pointer = map.unproject([x, y]);
  let found: ReturnType<typeof findDraftVertex> = null;
  let least = Number.POSITIVE_INFINITY;
  for (const { points, handles } of shownDrafts()) {
    for (const index of handles) {
      // The world repeats sideways: the copy under the pointer counts.
      const [, { lat, lng }] = unwrapLine([pointer, points[index]]);
      const place = map.project([lng, lat]);
      const [right, down] = [Math.abs(place.x - x), Math.abs(place.y - y)];
      if (right > reach || down > reach || Math.hypot(right, down) >= least) continue;
      least = Math.hypot(right, down);
      found = { points, index };
    }
  }
  return found;
}
