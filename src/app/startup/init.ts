/** The start-up sequence. Each step is awaited; what a step starts and doesn't wait for goes on beside the next ones. */
import { accountApiBase } from '../../account/session/service-address';
import { markBootStep } from '../../core/boot-trace';
import { attempt } from '../../core/error-log';
import { wait } from '../../core/timing';
import { showBaseThumbnail } from '../../map/basemaps/base-thumbnail';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { startMapTools } from '../../map/drawing/map-tools';
import { hydrateIcons } from '../../ui/icons';
import { preloadAction } from '../../ui/page-actions';
import { loadUserData } from './data-steps';
import { scheduleFirstJobs, scheduleSweeps } from './deferred-jobs';
import { followDownloads, resumeDownloads } from './download-steps';
import { createMap, registerProtocols, waitForFirstTiles } from './map-steps';
import { applyStoredState, askLaunchPermissions } from './page-steps';
import { startPlugins } from './plugin-step';
import { readSettings, settleSettings, startTranslation } from './settings-steps';

/**
 * The order matters: the settings are read before the map is made, the user's data is loaded
 * before the stored state is applied, and downloads are followed before they are resumed. The
 * later features are imported within their own step and wrapped in attempt, which keeps a failure
 * to that step. The plugins come last and are started with void, so init doesn't wait for them.
 */
const steps: (() => unknown)[] = [
  startTranslation,
  readSettings,
  registerProtocols,
  () => wait(0), // the browser answers taps, and starts the renderer's worker
  createMap,
  settleSettings,
  () => hydrateIcons(),
  () => showBaseThumbnail(currentBaseKey()),
  loadUserData,
  applyStoredState,
  waitForFirstTiles,
  () => preloadAction('openAccountCard'), // takes up the stored session
  scheduleFirstJobs,
  followDownloads,
  resumeDownloads,
  scheduleSweeps,
  askLaunchPermissions,
  startMapTools,
  () => attempt('own-fields', async () => (await import('../../objects/store/own-fields')).startGivingBack()),
  () => attempt('team-sync', async () => (await import('../../sync/init-team-sync')).initTeamSync()),
  () => attempt('duplicates', async () => (await import('../../objects/store/duplicates')).sweepEchoesAndDuplicates()),
  () =>
    attempt('cloud-sync', async () => {
      // The module is imported only when there is an address for the account service; without one,
      // the step ends with nothing loaded.
      if (accountApiBase()) (await import('../../account/cloud-sync/start-cloud-sync')).startCloudSync();
    }),
  () => void attempt('plugins-start', startPlugins),
];

/**
 * Steps run strictly one after another, and one that returns no promise simply passes through the
 * await. A step that throws or rejects ends the loop and rejects init, so none of the later steps
 * run; a new step that the app can do without belongs in an attempt.
 */
export async function init(): Promise<void> {
  markBootStep('init:start');
  for (const step of steps) await step();
}
