import { APP_VERSION } from '../../core/app-version';
import { timeBootPhase, timeBootPhaseSync } from '../../core/boot-trace';
import { host } from '../../core/host';
import { getLayerThumbnail, hydrateIcons } from '../../core/icons';
import { requestLaunchPermissions } from '../../core/permissions/onboarding';
import { renderCenterReadout } from '../../shell/quick-actions';
import { applySettings } from '../apply-settings';
import { initEvents } from '../document-events';
import {
  currentBaseKey,
  installPrintEntryPoints,
  loadCustomSources,
  renderCustomSources,
  renderObjectsList,
  restoreCustomSources,
  restoreOverlayOrder,
  scheduleObjectLayerSync,
  startAutoErrorReports,
  startFeedbackQueueFlush,
  syncDraftLayers,
  syncObjectLayers,
  whenMapIdle,
} from '../start-hooks';

export function connectPage(): void {
  timeBootPhaseSync('initEvents', initEvents);
  installPrintEntryPoints();
  startFeedbackQueueFlush();
  startAutoErrorReports({ version: APP_VERSION, platform: () => host().kind });
  hydrateIcons();
}

export function showBaseThumbnail(): void {
  const box = document.getElementById('baseThumb');
  const key = currentBaseKey();
  const source = getLayerThumbnail(key);
  if (!box || !source) return;
  const image = Object.assign(new Image(), { src: source, alt: key });
  image.style.cssText = 'width:100%;height:100%;object-fit:cover;border-radius:6px';
  box.replaceChildren(image);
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
  whenMapIdle(() => {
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
