/** Starts the tools that put items on the map. */

import { wrapPoint } from '../../map/input/map-click';
import { currentMap } from '../../map/map-view';
import { closeOtherSheets } from '../../ui/sheets';
import { endMarkerMove, startTrackRecording } from '../store/item-hooks';
import { pressTools } from './press-tools';
import { placeMarkerOrClue, shapeTools } from './shape-tools';
import { armTool, leaveDrawingTool } from './tool-control';
import { promptBufferRadius, promptRangeRings, promptSector } from './tool-prompts';
import { addToolModes } from './tool-state';

addToolModes({ ...shapeTools, ...pressTools });

/** The kinds that do more than wait for clicks. */
const starters = new Map<string, () => unknown>([
  ['marker', () => placeAtCentre('marker')],
  ['clue', () => placeAtCentre('clue')],
  ['range', promptRangeRings],
  ['buffer', promptBufferRadius],
  ['sector', promptSector],
  ['track', startTrackRecording],
]);

/** Nothing happens when the user would rather keep the strokes in hand. */
export async function startAdd(kind: string): Promise<void> {
  closeOtherSheets();
  if (!(await leaveDrawingTool())) return;
  endMarkerMove(); // the map's clicks are for the tool again
  const start = starters.get(kind) ?? (() => armTool(kind));
  await start();
}

function placeAtCentre(type: 'marker' | 'clue'): void {
  const centre = currentMap()?.getCenter();
  if (centre) placeMarkerOrClue(type, wrapPoint(centre));
  else armTool(type);
}
