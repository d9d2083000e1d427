/** Lets the user pick a point of the map for a plugin. */
import { moduleState } from '../../core/module-state';
import { wait } from '../../core/timing';
import { pickPoint } from '../../objects/drawing/pick-point';
import { sketch } from '../../objects/drawing/tool-state';
import { closePanel, isDesktopLayout, isPanelOpen } from '../../ui/sheets';
import type { LatLon } from '../engine/host-services';
import type { PluginManifest } from '../package/manifest';
import { giveListAway, isListInUse, shownPane, showView } from '../panel/shown-tools';
import { cutText, speakerOf } from '../plugin-words';

const state = moduleState(() => ({ picks: 0 }));

/**
 * On a phone the panel lies over the map. It makes room, and is back as it was once the user has picked or left. Who has
 * taken up another tool or opened another panel meanwhile keeps that.
 */
async function besidePanel<Result>(pick: () => Promise<Result>): Promise<Result> {
  if (isDesktopLayout() || !isPanelOpen('pluginsPanel')) return pick();
  if (isListInUse()) throw new Error('the list of plugins is in use');
  closePanel('pluginsPanel');
  const { activeTool } = sketch;
  const result = await pick();
  await wait(0); // the tool that ended it has begun by then
  const hasGoneOn = sketch.pick || sketch.activeTool !== activeTool || document.querySelector('.ct-sheet.open');
  if (!hasGoneOn) {
    showView(shownPane());
    giveListAway(); // the plugin can ask for the next point
  }
  return result;
}

export async function askForPoint(plugin: PluginManifest, prompt: string, signal: AbortSignal): Promise<LatLon> {
  const pick = ++state.picks;
  const point = await besidePanel(() => pickPoint(cutText(prompt, 200), signal, speakerOf(plugin)));
  if (point) return { lat: point.lat, lon: point.lng };
  throw new Error(pick === state.picks ? 'cancelled' : 'another point was asked for');
}
