/** The user may have changed permissions or switched location off while the app was in the background. */
import { attempt } from '../../core/error-log';
import { isNativeLocationRequestPending } from '../../ui/permissions/permission-requests';
import { hasLocation, isNativeApp } from '../../ui/permissions/permission-states';
import { externalSource } from './external-source';
import type { LocationProblemReason } from './fixes';
import { gps } from './gps-state';
import { showLocationProblem } from './location-problem';
import { qLocationDiagnostics } from './plugin-diagnostics';
import { turnGpsOff } from './position-watch';
import { isPreflightRunning, resetPreflightLatch } from './preflight';

/**
 * The latch is cleared on every platform, before the recheck. The next preflight then asks the
 * device again even if the recheck returns early.
 */
export function followPageVisibility(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'visible') return;
    resetPreflightLatch();
    void attempt('location-resume', recheckLocationOnResume);
  });
}

async function recheckLocationOnResume(): Promise<void> {
  // A system dialog can hide the page too, and its end brings the user back here. Whoever opened
  // it deals with the answer, so a second sheet is avoided.
  if (gps.gpsMode === 'off' || !isNativeApp() || isPreflightRunning() || isNativeLocationRequestPending()) return;
  if (externalSource().isActive()) return; // it needs neither
  const diagnostics = await qLocationDiagnostics(true);
  // No answer is no proof of a change, so GPS stays on.
  if (!diagnostics) return;
  if (!hasLocation(diagnostics)) stopGps('denied', 'location permission revoked while the app was in the background');
  else if (!diagnostics.servicesEnabled) {
    stopGps('disabled', 'device location switched off while the app was in the background');
  }
}

/**
 * `turnGpsOff` itself leaves `lastError` as set here. GPS is off before the sheet opens, and
 * nobody waits for the sheet to close.
 */
function stopGps(reason: LocationProblemReason, error: string): void {
  gps.lastError = error;
  turnGpsOff();
  void showLocationProblem(reason);
}
