/** Puts back what a new style has removed from the map. */
import { recordError } from '../../core/error-log';
import { currentViewMode, isTerrainMode } from '../camera/view-mode';
import { applyViewModeLimits } from '../camera/view-mode-limits';
import { applyBaseZoomLimits } from '../camera/zoom-limits';
import { restoreToolLayers } from '../drawing/map-tools';
import {
  applyItemLabels,
  applyStyleTweaks,
  ensurePinImages,
  redrawOwnPosition,
  restoreAreaSelection,
  syncDraftLayers,
  syncObjectLayers,
  transientLayers,
} from '../map-hooks';
import { currentMap } from '../map-view';
import { syncOverlays } from '../overlays/sync-overlays';
import { applyPreferredLabelLanguage } from '../renderer/label-language';
import { _syncRasterFadeDurations } from '../renderer/renderer-internals';
import { commitStyleBuiltOffline } from './style-built-offline';
import { enableTerrain3d } from './terrain-3d';

function ensureWorldCopies(): void {
  const map = currentMap();
  if (map && !map.getRenderWorldCopies()) map.setRenderWorldCopies(true);
}

const warn = (tag: string) => (error: unknown) => console.warn(tag, error);
const record = (error: unknown) => recordError(error, 'map-restore');

/** Later layers lie on top of earlier ones, and some steps read what earlier ones have added. */
const steps: [run: () => unknown, onFailure?: (error: unknown) => void][] = [
  [commitStyleBuiltOffline],
  [applyBaseZoomLimits],
  [() => applyViewModeLimits(currentViewMode())],
  [ensureWorldCopies],
  [() => isTerrainMode() && enableTerrain3d()],
  [ensurePinImages],
  [syncOverlays],
  [applyStyleTweaks, warn('[style tweaks]')],
  [applyPreferredLabelLanguage, warn('[map language]')],
  [syncObjectLayers],
  [syncDraftLayers],
  [restoreAreaSelection],
  [redrawOwnPosition],
  [transientLayers.tell],
  [restoreToolLayers],
  [applyItemLabels],
  [_syncRasterFadeDurations],
];

/** Runs after every style load. A step that fails leaves the others. */
export function reapplyMapState(): void {
  if (!currentMap()) return;
  for (const [run, onFailure = record] of steps) {
    try {
      run();
    } catch (error) {
      onFailure(error);
    }
  }
}
