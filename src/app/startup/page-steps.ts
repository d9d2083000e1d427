import { APP_VERSION } from '../../core/app-version';
import { timeBootPhase, timeBootPhaseSync } from '../../core/boot-trace';
import { host } from '../../core/host';
import { renderCenterReadout } from '../../shell/center-readout';
import { hydrateIcons } from '../../ui/icons';
import { applySettings } from '../apply-settings';
import {
  installPrintEntryPoints,
  loadCustomSources,
  renderCustomSources,
  restoreCustomSources,
  startAutoErrorReports,
  startFeedbackQueueFlush,
} from '../start-hooks';

export function connectPage(): void {
  installPrintEntryPoints();
  startFeedbackQueueFlush();
  startAutoErrorReports({ version: APP_VERSION, platform: () => host().kind });
  hydrateIcons();
}

export async function applyStoredState(): Promise<void> {
  timeBootPhaseSync('applySettings', applySettings);
  renderCenterReadout();
  loadCustomSources();
  renderCustomSources();
  await timeBootPhase('restoreCustomSources', restoreCustomSources);
}

/** On the first run the permissions are asked for after the welcome. */
export function askLaunchPermissions(): void {
  if (host().kind !== 'android' || globalThis._QB_FIRST_RUN) return;
  setTimeout(async () => {
    const { requestLaunchPermissions } = await import('../../ui/permissions/onboarding');
    requestLaunchPermissions().catch((error) => console.warn('[perms] launch request failed', error));
  }, 2500);
}
