/** Draws the parts of the Layers panel that overlays and style tweaks change. */
import { onLocaleChange } from '../../core/i18n/translation';
import * as hooks from '../../map/map-hooks';
import { renderMapLegend } from '../../terrain/shading/map-legend';
import { fitWords } from '../../ui/fit-words';
import { renderStyleTweakList } from '../tweaks/tweak-list';
import { drawActiveLayers } from './active-layers';
import { nameIncomplete } from './incomplete-overlays';
import { drawOverlaySwitches } from './overlay-switches';

export function refreshLayersPanel(): void {
  renderStyleTweakList();
  drawOverlaySwitches();
  hooks.redrawBaseLayerStack();
  nameIncomplete();
  renderMapLegend();
  drawActiveLayers();
  const panel = document.getElementById('layersPanel');
  if (panel) fitWords(panel);
}

onLocaleChange(refreshLayersPanel);
hooks.refreshLayersPanel.connect(refreshLayersPanel);
