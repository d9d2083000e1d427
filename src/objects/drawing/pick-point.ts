/** Asks the user for a point of the map. */
import type { LatLng } from '../../core/geo/lat-lng';
import { suppressNextMapClick } from '../../map/input/map-click';
import { endAreaSelection, endMarkerMove } from '../store/item-hooks';
import { endPick, showTool } from './tool-control';
import { sketch } from './tool-state';

/**
 * Resolves to the next click on the map, or to null when the user leaves, another point is asked for, or `signal` says so.
 * `speaker` says who asks where it isn't the app.
 */
export function pickPoint(prompt: string, signal?: AbortSignal, speaker?: string): Promise<LatLng | null> {
  endPick();
  if (signal?.aborted) return Promise.resolve(null);
  endMarkerMove();
  endAreaSelection();
  return new Promise((resolve) => {
    signal?.addEventListener('abort', endPick);
    sketch.pick = {
      icon: 'marker',
      hint: () => prompt,
      speaker,
      steps: () => [], // those of the resting tool are not to be undone
      click(point) {
        resolve(point);
        suppressNextMapClick(); // the second one of a double click
        endPick();
      },
      cancel() {
        signal?.removeEventListener('abort', endPick);
        resolve(null);
      },
    };
    showTool();
  });
}
