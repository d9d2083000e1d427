/** The page actions that change a setting: each stores it, shows what follows from it and saves. */
import { angleUnitNames, areaUnitChoices, coordFormats, northReferenceNames } from '../core/geo/units';
import { getLocalePreference, setLocale, translateText } from '../core/i18n/translation';
import { type Settings, settings } from '../core/settings/settings';
import { saveSettings, scheduleSettingsSave } from '../core/settings/settings-storage';
import { writeLocalText } from '../core/storage/local-text';
import { changeBaseLayer } from '../map/basemaps/basemap-switch';
import { currentBaseKey } from '../map/basemaps/layer-catalogue';
import { applyStyleTweaks } from '../map/map-hooks';
import { renderStyleTweakList } from '../map/picker/stack-hooks';
import { scaleControl } from '../map/readouts/scale-bar';
import { archiveIdOf } from '../map/styles/basemap-style';
import { applyLabelSize, applyLabelVisibility, objectLabelSize } from '../objects/layers/item-labels';
import { renderCenterReadout } from '../shell/center-readout';
import { applyBrightness, applyTheme, mapBrightness, normalizeTheme, themeKey } from '../ui/appearance';
import { applyDisplayPrefs } from '../ui/display-prefs';
import { setKeepAwake } from '../ui/keep-awake';
import { showToast } from '../ui/toasts';
import { setAccent } from './accent-swatches';
import * as features from './later-features';
import { oneOf, showText, showValue } from './settings-controls';
import { showCrosshair, showDensity, showGloveMode, showMapMode, showNightMode } from './settings-look';

/** Switches pass true or false, selects "on" or "off". */
const isOn = (value: unknown): boolean => value !== 'off' && Boolean(value);

/** The choice after the present one; the first after the last, and after anything else. */
const next = <Choice>(choices: readonly Choice[], value: Choice): Choice =>
  choices[(choices.indexOf(value) + 1) % choices.length];

function change(changes: Partial<Settings>, ...effects: (() => void)[]): void {
  Object.assign(settings, changes);
  try {
    for (const effect of effects) effect();
  } finally {
    void saveSettings();
  }
}

function redrawStyleTweaks(): void {
  try {
    applyStyleTweaks();
    renderStyleTweakList();
  } catch {
    // A style that is still loading takes the new unit when it is there.
  }
}

function setTheme(value: string): void {
  const theme = normalizeTheme(value);
  writeLocalText(themeKey, theme);
  showValue('themeSelect', theme);
  change({ theme }, () => applyTheme(theme));
}

async function setAppLanguage(code: string): Promise<void> {
  await setLocale(code);
  showValue('languageSelect', getLocalePreference());
  void saveSettings();
}

function setMapBrightness(value: unknown): void {
  settings.mapBrightness = Math.min(100, Math.max(0, Math.round(Number(value)) || 0));
  applyBrightness();
  showText('mapBrightnessVal', mapBrightness());
  scheduleSettingsSave();
}

function setAccountSync(on: unknown): void {
  change({ accountSync: isOn(on) });
  const client = features.cloudSyncClient();
  if (!client) return;
  if (settings.accountSync) {
    client.start();
    showToast(translateText('Map items sync with your account'));
  } else {
    client.stop();
    showToast(translateText('Map items stay on this device only'));
  }
}

async function setKeepScreenOn(on: boolean): Promise<void> {
  settings.keepScreenOn = on;
  const isDone = await setKeepAwake(on).catch(() => false);
  if (on && !isDone) showToast(translateText('Screen lock not available'), { type: 'error' });
  void saveSettings();
}

function setLabelSize(labelSize: Settings['labelSize']): void {
  change({ labelSize }, applyLabelSize);
  for (const popup of document.querySelectorAll<HTMLElement>('.maplibregl-popup-content')) {
    popup.style.fontSize = `${objectLabelSize()}px`;
  }
}

async function setVectorArchiveStyle(style: Settings['vectorArchiveStyle']): Promise<void> {
  settings.vectorArchiveStyle = style;
  await saveSettings();
  const base = currentBaseKey();
  if (archiveIdOf(base) !== null) await changeBaseLayer(base);
  showToast(translateText('Vector style changed. Map data is unchanged.'));
}

const displayPrefs = ['hideCoords', 'hideWeather', 'hideScale', 'hideControls', 'hideTools'] as const;
type DisplayPref = (typeof displayPrefs)[number];

function setDisplayPref(key: DisplayPref, on: unknown): void {
  if (displayPrefs.includes(key)) change({ [key]: isOn(on) }, applyDisplayPrefs);
}

const { refreshGpsOverlays } = features;

export const settingsActions = {
  setMapMode: (mapMode: Settings['mapMode']) => change({ mapMode }, showMapMode),

  setCoordFormat: (coordFormat: Settings['coordFormat']) => change({ coordFormat }, renderCenterReadout),
  cycleCoordFormat() {
    const coordFormat = next(coordFormats, settings.coordFormat);
    showValue('coordFormatSelect', coordFormat);
    change({ coordFormat }, renderCenterReadout);
  },
  setDistUnit: (distUnit: Settings['distUnit']) =>
    change({ distUnit }, refreshGpsOverlays, () => scaleControl.update()),
  setElevUnit: (elevUnit: Settings['elevUnit']) => change({ elevUnit }, renderCenterReadout, redrawStyleTweaks),
  setAreaUnit: (unit: string) => change({ areaUnit: oneOf(areaUnitChoices, unit, 'auto') }),
  setBearingUnit: (unit: string) => change({ bearingUnit: oneOf(angleUnitNames, unit, 'deg') }, refreshGpsOverlays),
  setNorthRef: (north: string) => change({ northRef: oneOf(northReferenceNames, north, 'true') }, refreshGpsOverlays),

  setNightMode: (nightMode: Settings['nightMode']) => change({ nightMode }, showNightMode),
  cycleNightMode() {
    const nightMode = next<Settings['nightMode']>(['off', 'on', 'red'], settings.nightMode);
    showValue('nightModeSelect', nightMode);
    change({ nightMode }, showNightMode);
  },
  setAppLanguage,
  setTheme,
  setAccent,
  setMapBrightness,
  setGloveMode: (on: unknown) => change({ gloveMode: isOn(on) }, showGloveMode),
  setDesktopDensity: (density: string) =>
    change({ desktopDensity: density === 'compact' ? 'compact' : 'comfortable' }, showDensity, () =>
      window.dispatchEvent(new Event('resize')),
    ),
  setColorblind: (on: unknown) =>
    change({ colorblind: isOn(on) }, () => features.setColorblindPalette(isOn(on)), features.redrawShading),
  setKeepScreenOn,

  setShowLabels: (on: unknown) => change({ showLabels: isOn(on) }, applyLabelVisibility),
  setLabelSize,
  setShowCrosshair: (on: boolean) => change({ showCrosshair: on }, showCrosshair),
  setCrosshairStyle: (style: string) =>
    change({ crosshairStyle: style === 'new' || style === 'off' ? style : 'classic' }, showCrosshair),
  setDisplayPref,
  setVectorArchiveStyle,

  setTapMeasureGps: (on: unknown) =>
    change({ tapMeasureGps: isOn(on) }, () => {
      if (!settings.tapMeasureGps) features.clearTapMeasure();
    }),
  setSnapTo: (snapTo: boolean) => change({ snapTo }),
  setTrackDetail: (trackDetail: Settings['trackDetail']) => change({ trackDetail }),
  setDefaultColor: (defaultColor: string) => change({ defaultColor }),
  setAccountSync,
};
