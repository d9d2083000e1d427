import { APP_VERSION } from '../../core/app-version';
import { timeBootPhase, timeBootPhaseSync } from '../../core/boot-trace';
import { host } from '../../core/host';
import { hydrateIcons } from '../../core/icons';
import { requestLaunchPermissions } from '../../core/permissions/onboarding';
import { syncDraftLayers, syncObjectLayers } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { renderCenterReadout } from '../../shell/quick-actions';
import { applySettings } from '../apply-settings';
import { initEvents } from '../document-events';
import {
  installPrintEntryPoints,
  loadCustomSources,
  renderCustomSources,
  renderObjectsList,
  restoreCustomSources,
  restoreOverlayOrder,
  scheduleObjectLayerSync,
  startAutoErrorReports,
  startFeedbackQueueFlush,
} from '../start-hooks';

export function connectPage(): void {
  timeBootPhaseSync('initEvents', initEvents);
  installPrintEntryPoints();
  startFeedbackQueueFlush();
  startAutoErrorReports({ version: APP_VERSION, platform: () => host().kind });
  hydrateIcons();
}

export async function applyStoredState(): Promise<void> {
  timeBootPhaseSync('applySettings', applySettings);
  timeBootPhaseSync('renderObjectsList', renderObjectsList);
  renderCenterReadout();
  loadCustomSources();
  renderCustomSources();
  await timeBootPhase('restoreCustomSources', restoreCustomSources);
  restoreOverlayOrder();
  scheduleObjectLayerSync();
  currentMap()?.once('idle', () => {
    syncObjectLayers();
    syncDraftLayers();
  });
}

/** On the first run the permissions are asked for after the welcome. */
export function askLaunchPermissions(): void {
  if (host().kind !== 'android' || globalThis._QB_FIRST_RUN) return;
  setTimeout(() => {
    requestLaunchPermissions().catch((error) => console.warn('[perms] launch request failed', error));
  }, 2500);
}
