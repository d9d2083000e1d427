import { timeBootPhase, timeBootPhaseSync } from '../../core/boot-trace';
import { host } from '../../core/host';
import { readLocalText } from '../../core/storage/local-text';
import { customSourcesKey } from '../../overlays/sources/custom-source';
import { renderCenterReadout } from '../../shell/center-readout';
import { pageAction } from '../../ui/page-actions';
import { applySettings } from '../apply-settings';

const restoreCustomSources = pageAction('restoreCustomSources');

export function applyStoredState(): void {
  timeBootPhaseSync('applySettings', applySettings);
  renderCenterReadout();
  // Who has map sources of their own sees them from the start.
  if (readLocalText(customSourcesKey)) void timeBootPhase('restoreCustomSources', restoreCustomSources);
}

/** On the first run the permissions are asked for after the welcome. */
export function askLaunchPermissions(): void {
  if (host().kind !== 'android' || globalThis._QB_FIRST_RUN) return;
  setTimeout(async () => {
    const { requestLaunchPermissions } = await import('../../ui/permissions/onboarding');
    requestLaunchPermissions().catch((error) => console.warn('[perms] launch request failed', error));
  }, 2500);
}
