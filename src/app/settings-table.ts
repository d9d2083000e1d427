/**
 * The settings that are a choice: the control that shows each, and what follows from it. A row also makes the page action
 * that changes it: `setDistUnit` for `distUnit`. What can be chosen is in `core/settings/setting-choices.ts`.
 */
import { translateText } from '../core/i18n/translation';
import { isOnline } from '../core/network';
import type { SettingWithChoices } from '../core/settings/setting-choices';
import { settings } from '../core/settings/settings';
import { scheduleSettingsSave } from '../core/settings/settings-storage';
import { currentBaseKey } from '../map/basemaps/layer-catalogue';
import { applyStyleTweaks, refreshLayersPanel } from '../map/map-hooks';
import { changeBaseLayer } from '../map/picker/basemap-switch';
import { renderStyleTweakList } from '../map/picker/stack-hooks';
import { scaleControl } from '../map/readouts/scale-bar';
import { archiveIdOf } from '../map/styles/basemap-style';
import { applyLabelSize, applyLabelVisibility, objectLabelSize } from '../objects/layers/item-labels';
import { renderCenterReadout } from '../shell/center-readout';
import { applyTheme } from '../ui/appearance';
import { setKeepAwake } from '../ui/keep-awake';
import { loadedAction } from '../ui/page-actions';
import { showToast } from '../ui/toasts';
import { showCrosshair, showDensity, showGloveMode, showMapMode, showNightMode } from './settings-look';

const refreshGpsOverlays = loadedAction('refreshGpsOverlays');
const clearTapMeasure = loadedAction('clearTapMeasure');

type SettingRow = {
  /** The id of the select or switch on the settings page. */
  control?: string;
  /** Makes the page as the setting says, at start-up and after each change. */
  show?: () => void;
  /** What else a change by the user brings. */
  changed?: (before: unknown) => unknown;
};

const rows = {
  coordFormat: { control: 'coordFormatSelect', changed: renderCenterReadout },
  distUnit: { control: 'distUnitSelect', changed: redrawDistances },
  elevUnit: { control: 'elevUnitSelect', changed: redrawElevations },
  areaUnit: { control: 'areaUnitSelect', changed: refreshGpsOverlays },
  bearingUnit: { control: 'bearingUnitSelect', changed: refreshGpsOverlays },
  northRef: { control: 'northRefSelect', changed: refreshGpsOverlays },

  theme: { control: 'themeSelect', show: applyTheme },
  nightMode: { control: 'nightModeSelect', show: showNightMode, changed: recolorSlopes },
  desktopDensity: { control: 'desktopDensitySelect', show: showDensity, changed: tellResize },
  gloveMode: { control: 'gloveModeSelect', show: showGloveMode },
  colorblind: { control: 'colorblindSelect', changed: recolorSlopes },
  keepScreenOn: { control: 'keepScreenOnToggle', changed: keepScreenOn },

  showLabels: { control: 'showLabelsToggle', changed: applyLabelVisibility },
  labelSize: { control: 'labelSizeSelect', changed: resizeLabels },
  showCrosshair: { control: 'showCrosshairToggle', show: showCrosshair },
  crosshairStyle: { control: 'crosshairStyleSelect', show: showCrosshair },
  mapMode: { show: showMapMode },
  vectorArchiveStyle: { control: 'vectorArchiveStyleSelect', changed: restyleArchive },

  trackDetail: { control: 'trackDetailSelect' },
  snapTo: { control: 'snapToToggle' },
  tapMeasureGps: { control: 'tapMeasureToggle', changed: endTapMeasure },
  accountSync: { control: 'accountSyncToggle', changed: switchAccountSync },
} satisfies Partial<Record<SettingWithChoices, SettingRow>>;

export type TableSetting = keyof typeof rows;
export const settingsTable: Record<TableSetting, SettingRow> = rows;

function redrawDistances(): void {
  refreshGpsOverlays();
  scaleControl.update();
  if (isOnline()) loadedAction('refreshWeather')(); // the wind and the temperature have their units from it
}

function redrawElevations(before: unknown): void {
  if (before !== settings.elevUnit) {
    settings.contourInterval = 'auto'; // the chosen one was a number of the other unit
    scheduleSettingsSave();
  }
  renderCenterReadout();
  refreshLayersPanel(); // the legend tells elevations
  try {
    applyStyleTweaks();
    renderStyleTweakList();
  } catch {
    // A style that is still loading takes the new unit when it is there.
  }
}

function tellResize(): void {
  window.dispatchEvent(new Event('resize'));
}

async function recolorSlopes(): Promise<void> {
  const { recolorSlopes } = await import('../terrain/shading/slope-layers');
  recolorSlopes();
}

async function keepScreenOn(): Promise<void> {
  const isDone = await setKeepAwake(settings.keepScreenOn).catch(() => false);
  if (settings.keepScreenOn && !isDone) showToast(translateText('Screen lock not available'), { type: 'error' });
}

function resizeLabels(): void {
  applyLabelSize();
  for (const popup of document.querySelectorAll<HTMLElement>('.maplibregl-popup-content')) {
    popup.style.fontSize = `${objectLabelSize()}px`;
  }
}

async function restyleArchive(): Promise<void> {
  const base = currentBaseKey();
  if (archiveIdOf(base) !== null) await changeBaseLayer(base);
  showToast(translateText('Vector style changed. Map data is unchanged.'));
}

function endTapMeasure(): void {
  if (!settings.tapMeasureGps) clearTapMeasure();
}

async function switchAccountSync(): Promise<void> {
  const { cloudSyncClient } = await import('../account/cloud-sync/start-cloud-sync');
  const client = cloudSyncClient();
  if (!client) return;
  if (settings.accountSync) {
    client.start();
    showToast(translateText('Map items sync with your account'));
  } else {
    client.stop();
    showToast(translateText('Map items stay on this device only'));
  }
}
