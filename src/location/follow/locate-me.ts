/** Shows a new user where they are. A slow first position is waited for, as by the locate button. */
import { translateText } from '../../core/i18n/translation';
import { currentMap } from '../../map/map-view';
import { hasLocation } from '../../ui/permissions/permission-states';
import { showToast } from '../../ui/toasts';
import { classifyLocationError } from '../position/fixes';
import { showLocationProblem } from '../position/location-problem';
import { qLocationDiagnostics } from '../position/plugin-diagnostics';
import { getCurrentFix } from '../position/position-watch';
import { preflightLocation } from '../position/preflight';
import { followUser } from './locate-button';

const zoom = 14;

export async function locateMe(): Promise<void> {
  const { ok, reason = '' } = await preflightLocation();
  if (!ok) {
    if (['denied', 'disabled', 'enable-refused'].includes(reason)) return; // which was explained
    const advice = translateText(
      'Could not start location — open Settings ▸ Version ▸ Location diagnostics to see why.',
    );
    showToast(advice, { type: 'warn', duration: 8000 });
    return;
  }
  try {
    const { coords } = await getCurrentFix({ timeout: 60_000 });
    currentMap()?.setView({ lat: coords.latitude, lng: coords.longitude }, zoom, { animate: true });
  } catch (error) {
    const problem = classifyLocationError(error);
    if (!(await isWorthWaiting(problem))) {
      void showLocationProblem(problem);
      return;
    }
  }
  followUser();
}

/** Location is on and allowed, as far as the device says: the first position outdoors can take minutes. */
async function isWorthWaiting(problem: string): Promise<boolean> {
  if (!['timeout', 'unavailable', 'unknown'].includes(problem)) return false;
  const diagnostics = await qLocationDiagnostics(true);
  return !diagnostics || (hasLocation(diagnostics) && diagnostics.servicesEnabled !== false);
}
