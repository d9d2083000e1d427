/** Brings the page into line with the settings, once at start-up. */

import { attempt } from '../core/error-log';
import { shownMapTitle } from '../core/settings/map-title';
import { choiceOf } from '../core/settings/setting-choices';
import { settings } from '../core/settings/settings';
import { currentBaseKey } from '../map/basemaps/layer-catalogue';
import { applyCircularScale, applyConnectivityChange } from '../map/map-hooks';
import { changeBaseLayer } from '../map/picker/basemap-switch';
import { openStoredArchive } from '../map/picker/stored-archive';
import { registeredArchives } from '../map/renderer/registered-archives';
import { storedBaseKey } from '../map/start/map-start';
import { archiveIdOf } from '../map/styles/basemap-style';
import { watchSystemTheme } from '../ui/appearance';
import { followKeepAwakeSetting } from '../ui/keep-awake';
import { showAccent } from './accent-swatches';
import { renderLanguageMenu, watchLanguageMenu } from './language-menu';
import { restoreOverlays } from './restore-overlays';
import { showChoice, showValue } from './settings-controls';
import { showBrightness, showMapParts } from './settings-look';
import { settingsTable, type TableSetting } from './settings-table';
import './design/map-filters.css';

const rows = Object.entries(settingsTable);

/**
 * Rows of the table without a control are passed over. The title, colour and brightness are filled
 * in by hand below.
 */
function showControls(): void {
  for (const [name, { control }] of rows) {
    const setting = name as TableSetting;
    if (control) showChoice(control, choiceOf(setting, settings[setting]));
  }
  showValue('mapTitle', shownMapTitle());
  showValue('defaultColorPicker', settings.defaultColor);
  showValue('mapBrightness', settings.mapBrightness);
}

function showLanguage(): void {
  renderLanguageMenu();
  watchLanguageMenu();
}

/**
 * A basemap that is no stored archive has a null id and counts as open. One that is current
 * already is left alone, unless it is an archive that isn't registered yet: then it is opened even
 * though its key matches.
 */
function restoreBasemap(): void {
  const base = storedBaseKey();
  showValue('baseLayerSelect', base);
  const archiveId = archiveIdOf(base);
  const isOpen = archiveId === null || registeredArchives().has(archiveId);
  if (base === currentBaseKey() && isOpen) return;
  const open = archiveId === null ? changeBaseLayer : openStoredArchive;
  open(base).catch(() => {}); // The switch has told the user and kept the previous basemap.
}

/**
 * A set, because several rows of the table may share one `show` function, which then runs once, at
 * its first place. Steps run in the order of insertion, so the controls are filled in first and
 * the basemap comes last.
 */
const steps = new Set([
  showControls,
  ...rows.flatMap(([, { show }]) => show ?? []),
  showAccent,
  showBrightness,
  showMapParts,
  showLanguage,
  watchSystemTheme,
  followKeepAwakeSetting,
  applyCircularScale,
  restoreOverlays,
  applyConnectivityChange,
  restoreBasemap,
]);

/** A step that fails leaves the others: no setting may keep the app from starting. */
export function applySettings(): void {
  // Not awaited: a step that takes time, such as one that loads something, doesn't hold up those
  // after it. Steps must therefore not count on an earlier one having finished its asynchronous
  // part.
  for (const step of steps) void attempt('apply-settings', step);
}
