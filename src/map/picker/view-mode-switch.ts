/** Switches between the flat map, 3D terrain and the globe. */
import { getDeviceProfile } from '../../core/device-profile';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { currentBaseKey } from '../basemaps/layer-catalogue';
import {
  changesTerrain,
  currentViewMode,
  getNextViewMode,
  getViewModeFlags,
  isTerrainMode,
  setCurrentViewMode,
  toggleViewModeAxis,
  type ViewMode,
} from '../camera/view-mode';
import { readCamera, showViewMode } from '../camera/view-mode-limits';
import { currentMap } from '../map-view';
import { reloadMapStyle } from '../styles/style-reload';
import { enableTerrain3d } from '../styles/terrain-3d';

/**
 * The new mode is stored before the first await, so a second press during loading builds on it. A
 * change of terrain needs the style loaded again, other changes are applied to the style in place.
 */
export async function setViewMode(mode: ViewMode): Promise<void> {
  const map = currentMap();
  const previous = currentViewMode();
  if (!map || mode === previous) return;
  setCurrentViewMode(mode);
  if (changesTerrain(previous, mode)) {
    await reloadForTerrain(previous);
  } else if (map.getStyle()) {
    // Place and zoom are kept and only the pitch starts from 0. Terrain is enabled after that, so
    // this camera can't undo what it sets.
    showViewMode({ ...readCamera(map), pitch: 0 });
    if (isTerrainMode()) enableTerrain3d();
  }
  // A style that is still loading is shown in the new mode when it is there.
}

async function reloadForTerrain(previous: ViewMode): Promise<void> {
  try {
    await reloadMapStyle(currentBaseKey());
  } catch (error) {
    // The error ends here and callers see no rejection. The old mode is put back, or the next
    // toggle would start from a view that was never shown.
    recordError(error, 'view-mode');
    setCurrentViewMode(previous);
    showToast(translateText('The view could not be changed.'), { type: 'error' });
  }
}

/** The globe needs more graphics memory than the weakest devices have. */
const canShow = (mode: ViewMode): boolean => !getViewModeFlags(mode).globe || !getDeviceProfile().severe;

/**
 * Changes the terrain alone: from globe-terrain it leads to globe, not to flat.
 */
export const toggle3D = (): Promise<void> => setViewMode(toggleViewModeAxis(currentViewMode(), 'terrain'));

/**
 * The check is on the mode to come, so the globe can still be switched off on a weak device.
 */
export async function toggleGlobe(): Promise<void> {
  const mode = toggleViewModeAxis(currentViewMode(), 'globe');
  if (canShow(mode)) return setViewMode(mode);
  showToast(translateText('3D Globe needs more graphics memory than this device has.'), { type: 'warn' });
}

/**
 * Where the globe can't be shown, the cycle goes back to flat without a message.
 */
export function cycleMapView(): Promise<void> {
  const mode = getNextViewMode(currentViewMode());
  return setViewMode(canShow(mode) ? mode : 'flat');
}
