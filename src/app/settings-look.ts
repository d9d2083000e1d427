/** Settings that are shown by an attribute or a class of the page: start-up and the setters both call these. */

import { settings } from '../core/settings/settings';
import { refreshSky } from '../map/camera/view-mode-limits';
import { currentMap } from '../map/map-view';
import { applyNightShade } from '../map/overlays/night-shade';
import { applyBrightness, applyNightMode } from '../ui/appearance';
import { showChosen, showText, showTick } from './settings-controls';

export function showNightMode(): void {
  applyNightMode();
  applyNightShade(currentMap());
  refreshSky();
}

/**
 * A mode other than these two would leave both buttons unpressed, while the attribute still
 * carries it.
 */
export function showMapMode(): void {
  document.documentElement.dataset.mode = settings.mapMode;
  showChosen('modeRecBtn', settings.mapMode === 'recreation');
  showChosen('modeSarBtn', settings.mapMode === 'sar');
}

export function showGloveMode(): void {
  document.documentElement.dataset.glove = settings.gloveMode ? 'on' : 'off';
}

export function showDensity(): void {
  // The attribute exists for 'compact' alone. It is deleted and not set to undefined, because
  // dataset would store that as the text "undefined".
  if (settings.desktopDensity === 'compact') document.documentElement.dataset.density = 'compact';
  else delete document.documentElement.dataset.density;
}

/**
 * Two settings decide this, so the rows of both call it: the crosshair is seen only when
 * showCrosshair is on and the style isn't 'off'. The style is written even while it is hidden.
 */
export function showCrosshair(): void {
  const crosshair = document.getElementById('mapCrosshair');
  crosshair?.classList.toggle('hidden', !settings.showCrosshair || settings.crosshairStyle === 'off');
  crosshair?.setAttribute('data-crosshair', settings.crosshairStyle);
}

/**
 * Shows the stored number, not the one that was entered: after an input of 150 the text reads 100.
 */
export function showBrightness(): void {
  showText('mapBrightnessVal', settings.mapBrightness);
  applyBrightness();
}

/** What lies over the map: the setting that hides it, and the switch that shows it. */
const mapParts = [
  ['hideCoords', 'data-hide-coords', 'dispCoordsToggle'],
  ['hideWeather', 'data-hide-weather', 'dispWeatherToggle'],
  ['hideScale', 'data-hide-scale', 'dispScaleToggle'],
  ['hideControls', 'data-hide-controls', 'dispControlsToggle'],
  ['hideTools', 'data-hide-tools', 'dispToolsToggle'],
] as const;
/**
 * The union of the first item of each row, so a new row in mapParts widens it without a change
 * here.
 */
type MapPartSetting = (typeof mapParts)[number][0];

/**
 * Being a type guard, it lets the caller use a plain string as a key of the settings once it has
 * passed.
 */
export const isMapPartSetting = (name: string): name is MapPartSetting => mapParts.some(([known]) => known === name);

/**
 * The attribute and the tick are opposites: with hideScale true, data-hide-scale is "on" and
 * dispScaleToggle is unticked. Every part is written each time, whichever one has changed.
 */
export function showMapParts(): void {
  for (const [setting, attribute, control] of mapParts) {
    document.documentElement.setAttribute(attribute, settings[setting] ? 'on' : 'off');
    showTick(control, !settings[setting]);
  }
}
