/** Draws the parts of the Layers panel that overlays and style tweaks change. */
import { onLocaleChange } from '../../core/i18n/translation';
import * as hooks from '../../map/map-hooks';
import { renderMapLegend } from '../../terrain/shading/map-legend';
import { renderStyleTweakList } from '../tweaks/tweak-list';
import { drawActiveLayers } from './active-layers';
import { drawOverlaySwitches } from './overlay-switches';

export function refreshLayersPanel(): void {
  renderStyleTweakList();
  drawOverlaySwitches();
  hooks.redrawBaseLayerStack();
  renderMapLegend();
  drawActiveLayers();
}

onLocaleChange(refreshLayersPanel);
hooks.refreshLayersPanel.connect(refreshLayersPanel);
