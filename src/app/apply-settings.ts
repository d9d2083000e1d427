/** Brings the page into line with the settings, once at start-up. Values that are out of range are put right here. */

import { recordError } from '../core/error-log';
import { angleUnitNames, areaUnitChoices, northReferenceNames } from '../core/geo/units';
import { settings } from '../core/settings/settings';
import { readLocalText, writeLocalText } from '../core/storage/local-text';
import { changeBaseLayer } from '../map/basemaps/basemap-switch';
import { currentBaseKey } from '../map/basemaps/layer-catalogue';
import { openStoredArchive } from '../map/basemaps/stored-archive';
import { applyCircularScale, applyConnectivityChange } from '../map/map-hooks';
import { storedBaseKey } from '../map/map-start';
import { archiveIdOf } from '../map/styles/basemap-style';
import { registeredArchives } from '../map/styles/registered-archives';
import {
  accentKey,
  applyAccent,
  applyBrightness,
  applyTheme,
  isAccent,
  mapBrightness,
  normalizeAccent,
  normalizeTheme,
  themeKey,
  watchSystemTheme,
} from '../ui/appearance';
import { applyDisplayPrefs } from '../ui/display-prefs';
import { followKeepAwakeSetting } from '../ui/keep-awake';
import { renderAccentSwatches } from './accent-swatches';
import { renderLanguageMenu, watchLanguageMenu } from './language-menu';
import * as features from './later-features';
import { restoreOverlays, restoreTerrainOverlays } from './restore-overlays';
import { oneOf, showText, showTick, showValue } from './settings-controls';
import { showCrosshair, showDensity, showGloveMode, showMapMode, showNightMode } from './settings-look';
import './design/map-filters.css';

function showUnits(): void {
  showValue('mapTitle', settings.mapTitle);
  showValue('coordFormatSelect', settings.coordFormat);
  showValue('distUnitSelect', settings.distUnit);
  showValue('elevUnitSelect', settings.elevUnit);
  settings.areaUnit = oneOf(areaUnitChoices, settings.areaUnit, 'auto');
  settings.bearingUnit = oneOf(angleUnitNames, settings.bearingUnit, 'deg');
  settings.northRef = oneOf(northReferenceNames, settings.northRef, 'true');
  showValue('areaUnitSelect', settings.areaUnit);
  showValue('bearingUnitSelect', settings.bearingUnit);
  showValue('northRefSelect', settings.northRef);
}

function showMeasuring(): void {
  showTick('tapMeasureToggle', settings.tapMeasureGps);
  applyCircularScale();
}

function showViewing(): void {
  showValue('nightModeSelect', settings.nightMode);
  features.setColorblindPalette(settings.colorblind === true);
  showGloveMode();
  showDensity();
  showValue('colorblindSelect', settings.colorblind ? 'on' : 'off');
}

function showMapParts(): void {
  showTick('dispCoordsToggle', !settings.hideCoords);
  showTick('dispWeatherToggle', !settings.hideWeather);
  showTick('dispScaleToggle', !settings.hideScale);
  showTick('dispControlsToggle', !settings.hideControls);
  showTick('dispToolsToggle', !settings.hideTools);
  applyDisplayPrefs();
  applyConnectivityChange();
}

function showTheme(): void {
  const isKnown = normalizeTheme(settings.theme) === settings.theme;
  settings.theme = isKnown ? settings.theme : normalizeTheme(readLocalText(themeKey));
  showValue('themeSelect', settings.theme);
  renderLanguageMenu();
  watchLanguageMenu();
  applyTheme(settings.theme);
  writeLocalText(themeKey, settings.theme);
  watchSystemTheme();
}

function showAccent(): void {
  settings.accent = isAccent(settings.accent) ? settings.accent : normalizeAccent(readLocalText(accentKey));
  applyAccent(settings.accent);
  writeLocalText(accentKey, settings.accent);
  renderAccentSwatches();
}

function showMapChoices(): void {
  showTick('showLabelsToggle', settings.showLabels);
  showTick('showCrosshairToggle', settings.showCrosshair !== false);
  settings.crosshairStyle = oneOf(['classic', 'new', 'off'], settings.crosshairStyle, 'classic');
  showCrosshair();
  showValue('crosshairStyleSelect', settings.crosshairStyle);
  showMapMode();
}

function showOtherChoices(): void {
  showTick('keepScreenOnToggle', settings.keepScreenOn);
  followKeepAwakeSetting();
  showTick('snapToToggle', settings.snapTo);
  showTick('accountSyncToggle', settings.accountSync !== false);
  showValue('labelSizeSelect', settings.labelSize || 'md');
  showValue('defaultColorPicker', settings.defaultColor || '#ef4444');
  showValue('trackDetailSelect', settings.trackDetail || 'medium');
  showValue('vectorArchiveStyleSelect', settings.vectorArchiveStyle || 'auto');
}

function restoreBasemap(): void {
  const base = storedBaseKey();
  showValue('baseLayerSelect', base);
  const archiveId = archiveIdOf(base);
  const isOpen = archiveId === null || registeredArchives().has(archiveId);
  if (base === currentBaseKey() && isOpen) return;
  const open = archiveId === null ? changeBaseLayer : openStoredArchive;
  open(base).catch(() => {}); // The switch has told the user and kept the previous basemap.
}

function showBrightness(): void {
  showValue('mapBrightness', mapBrightness());
  showText('mapBrightnessVal', mapBrightness());
  applyBrightness();
}

const steps = [
  showUnits,
  showMeasuring,
  showViewing,
  showMapParts,
  showTheme,
  showAccent,
  showMapChoices,
  showOtherChoices,
  showNightMode,
  restoreOverlays,
  restoreTerrainOverlays,
  restoreBasemap,
  showBrightness,
];

/** A step that fails leaves the others: no setting may keep the app from starting. */
export function applySettings(): void {
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      recordError(error, 'apply-settings');
    }
  }
}
