/** The tools that are drawn by pressing and dragging: freehand strokes and circles. */
import { formatDistance } from '../../core/geo/distances';
import { haversineDistance } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { suppressNextMapClick, wrapPoint } from '../../map/input/map-click';
import { showToast } from '../../ui/toasts';
import { openObjectEditor } from '../editor/edit-dialog';
import { buildCircleRing } from '../ring-geometry';
import { addMapObjects } from '../store/local-changes';
import { newItemLook } from '../store/object-kinds';
import { pixelDistance, simplifyStroke } from './screen-line';
import { endDrawing, redrawSketch, resetDrawingTools } from './tool-control';
import { sketch, type ToolMode } from './tool-state';
import { freehandStatusText } from './tool-texts';

/**
 * From here to `leastRadius` the ring is already shown, but letting go at 1.5 m creates nothing.
 */
const leastDrawnRadius = 1; // metres
const leastRadius = 2;
const strokeStep = 4; // pixels between two points

function saveFreehandStrokes(): void {
  // Taken before `endDrawing`, which gives the sketch a new empty list and leaves this one whole.
  // `resetDrawingTools` would be wrong here: it would offer the saved strokes for Undo as a
  // discarded drawing.
  const strokes = sketch.freehandStrokes;
  endDrawing();
  if (strokes.length === 0) return;
  addMapObjects(strokes.map((latlngs) => ({ type: 'line', latlngs, ...newItemLook('line') })));
  const saved = translatePlural('Saved {n} stroke to Map Items', 'Saved {n} strokes to Map Items', strokes.length);
  showToast(saved, { type: 'warn', duration: 4000 });
}

/** No ring reaches beyond a pole, where the map ends. */
const circleAround = (centre: LatLng, radius: number): LatLng[] =>
  buildCircleRing(centre, radius).map(({ lat, lng }) => wrapPoint({ lat: Math.min(90, Math.max(-90, lat)), lng }));

/**
 * Having `press` is what makes `showTool` lock the map's drag and `finishTool` ignore double
 * clicks, so freehand ends with Done and a circle with the release.
 */
export const pressTools: Record<string, ToolMode> = {
  freedraw: {
    icon: 'edit',
    hint: freehandStatusText,
    finish: saveFreehandStrokes,
    // The list itself, not a copy: `undoToolStep` pops from it, which takes back a whole stroke.
    steps: () => sketch.freehandStrokes,
    press(start) {
      sketch.draftPoints = [start];
      return {
        move(point) {
          // Measured from the last point kept, not from the last movement, so a slow drag of one
          // pixel at a time still adds a point once it is 4 pixels away.
          if (pixelDistance(sketch.draftPoints.at(-1) ?? start, point) < strokeStep) return;
          sketch.draftPoints.push(point);
          redrawSketch();
        },
        end() {
          // A press without a drag leaves the single starting point, which the length check below
          // drops.
          const stroke = simplifyStroke(sketch.draftPoints);
          sketch.draftPoints = [];
          if (stroke.length >= 2) sketch.freehandStrokes.push(stroke);
          redrawSketch();
        },
      };
    },
  },
  circle: {
    icon: 'tb_circle',
    isArea: true,
    steps: () => [], // the growing ring is none
    hint: () => 'Press and drag to size the circle',
    press: (centre) => ({
      move(point) {
        const radius = haversineDistance(centre, point);
        sketch.draftPoints = radius > leastDrawnRadius ? circleAround(centre, radius) : [];
        redrawSketch(translateText('Radius {formatDist} — release to create', { formatDist: formatDistance(radius) }));
      },
      end(point) {
        // Measured anew from the point of release, since the last movement may have been
        // elsewhere.
        const bufferRadius = haversineDistance(centre, point);
        sketch.draftPoints = [];
        // Too small for a circle: the tool stays armed and the bar returns to its hint, so the
        // user can press again.
        if (bufferRadius < leastRadius) {
          redrawSketch();
          return;
        }
        // A click may follow the release, when the tool that it belonged to is already gone.
        suppressNextMapClick();
        // Offers no Undo, because `steps` is empty for this tool; the circle lives on in the
        // editor.
        resetDrawingTools();
        openObjectEditor({
          type: 'buffer',
          latlngs: circleAround(centre, bufferRadius),
          bufferRadius,
          ...newItemLook('buffer'),
          name: `Circle ${formatDistance(bufferRadius)}`,
        });
      },
    }),
  },
};
