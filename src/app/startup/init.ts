/** The start-up sequence. Each step is awaited; what a step starts and doesn't wait for goes on beside the next ones. */
import { markBootStep } from '../../core/boot-trace';
import { showBaseThumbnail } from '../../map/basemaps/base-thumbnail';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { startMapTools } from '../../map/drawing/map-tools';
import { loadUserData } from './data-steps';
import { scheduleFirstJobs, scheduleSweeps } from './deferred-jobs';
import { followDownloads, resumeDownloads } from './download-steps';
import { createMap, registerProtocols, waitForFirstTiles } from './map-steps';
import { applyStoredState, askLaunchPermissions, connectPage } from './page-steps';
import { readSettings, settleSettings, startTranslation } from './settings-steps';
import { joinTeam, restoreAccount, startBackgroundServices } from './team-steps';

const steps: (() => unknown)[] = [
  startTranslation,
  readSettings,
  registerProtocols,
  createMap,
  restoreAccount,
  settleSettings,
  connectPage,
  () => showBaseThumbnail(currentBaseKey()),
  loadUserData,
  applyStoredState,
  waitForFirstTiles,
  scheduleFirstJobs,
  followDownloads,
  resumeDownloads,
  scheduleSweeps,
  askLaunchPermissions,
  startMapTools,
  joinTeam,
  startBackgroundServices,
];

export async function init(): Promise<void> {
  markBootStep('init:start');
  for (const step of steps) await step();
}
