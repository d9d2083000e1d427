/** The settings: the panel, and what its controls do. */
import { settingsActions } from './settings-actions';

export { closeSettings, openSettings, openSettingsPage, settingsBack, showMapPart } from '../shell/settings-panel';
export { clearCache } from './clear-all-data';
/**
 * Taking the functions out of settingsActions makes each an export with its own name. They are
 * then called apart from that object, so an action can't rely on `this`, and one added there must
 * be named here too.
 */
export const {
  cycleCoordFormat,
  cycleNightMode,
  setAccent,
  setAppLanguage,
  setAreaUnit,
  setBearingUnit,
  setColorblind,
  setCoordFormat,
  setCrosshairStyle,
  setDefaultColor,
  setDesktopDensity,
  setDisplayPref,
  setDistUnit,
  setElevUnit,
  setGloveMode,
  setKeepScreenOn,
  setLabelSize,
  setMapBrightness,
  setMapMode,
  setNightMode,
  setNorthRef,
  setShowCrosshair,
  setShowLabels,
  setSnapTo,
  setTapMeasureGps,
  setTheme,
  setTrackDetail,
  setVectorArchiveStyle,
} = settingsActions;
