/** Settings that are shown by an attribute or a class of the page: start-up and the setters both call these. */

import { settings } from '../core/settings/settings';
import { refreshSky } from '../map/camera/view-mode-limits';
import { currentMap } from '../map/map-view';
import { applyNightShade } from '../map/styles/night-shade';
import { applyNightMode } from '../ui/appearance';
import { showChosen, showValue } from './settings-controls';

export function showNightMode(): void {
  applyNightMode();
  applyNightShade(currentMap());
  refreshSky();
}

export function showMapMode(): void {
  document.documentElement.dataset.mode = settings.mapMode;
  showChosen('modeRecBtn', settings.mapMode === 'recreation');
  showChosen('modeSarBtn', settings.mapMode === 'sar');
}

export function showGloveMode(): void {
  const mode = settings.gloveMode ? 'on' : 'off';
  document.documentElement.dataset.glove = mode;
  showValue('gloveModeSelect', mode);
}

export function showDensity(): void {
  const isCompact = settings.desktopDensity === 'compact';
  if (isCompact) document.documentElement.dataset.density = 'compact';
  else delete document.documentElement.dataset.density;
  showValue('desktopDensitySelect', isCompact ? 'compact' : 'comfortable');
}

export function showCrosshair(): void {
  const crosshair = document.getElementById('mapCrosshair');
  crosshair?.classList.toggle('hidden', settings.showCrosshair === false || settings.crosshairStyle === 'off');
  crosshair?.setAttribute('data-crosshair', settings.crosshairStyle);
}
