/** The tool that puts the observer on the map, and its panel. */
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { startAdd } from '../../objects/drawing/drawing-tools';
import { resetDrawingTools } from '../../objects/drawing/tool-control';
import { activeTool, addToolModes, sketch } from '../../objects/drawing/tool-state';
import { closePanel, openPanel } from '../../ui/sheets';
import { computeViewshed } from './viewshed';
import './viewshed.css';

addToolModes({
  viewshed: {
    icon: 'visibility',
    hint: () => translateText('Tap an observer point to compute line-of-sight visibility'),
    click: (point) => void computeViewshed(point),
    cancel: () => closePanel('viewshedPanel'),
  },
});

/** With a point, the observer is there already. Nothing happens when the user would rather keep the drawing in hand. */
export async function startViewshed(observer?: LatLng): Promise<void> {
  await startAdd('viewshed');
  if (activeTool() !== 'viewshed') return;
  openPanel('viewshedPanel');
  if (observer) void computeViewshed(observer);
}

/** What was computed stays on the map. */
export function closeViewshedPanel(): void {
  if (sketch.activeTool === 'viewshed') resetDrawingTools();
  closePanel('viewshedPanel');
}
