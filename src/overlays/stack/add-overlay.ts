/** What the user's choice of an overlay brings: first the questions, then the overlay. */
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { ensureProviderKey } from '../../map/picker/basemap-switch';
import { pageAction } from '../../ui/page-actions';
import { showToast } from '../../ui/toasts';
import { tellIfFarOut, warnIfOverlayStaysBlank } from '../service-failure';
import { showOverlay, stackToggleOff } from './overlay-kinds';

/** Turns the colouring on by itself once there are bands. */
const editTerrainBands = pageAction('editTerrainBands');

export async function addStackLayerFromSelect(key: string): Promise<void> {
  if (!key) return;
  if (key === 'terrainBands') {
    await editTerrainBands();
    return;
  }
  if (key.startsWith('base:') && !(await ensureProviderKey(key.slice('base:'.length)))) return;
  try {
    await showOverlay(key);
    tellIfFarOut(key);
    warnIfOverlayStaysBlank(key);
  } catch (error) {
    recordError(error, 'add-overlay');
    showToast(translateText('Could not load that map as an overlay'), { type: 'warn' });
  }
}

export function toggleOverlayCatalog(key: string): unknown {
  return isOverlayOnMap(key) ? stackToggleOff(key) : addStackLayerFromSelect(key);
}
