/** Window globals for the developer console, support and the native shells. Page actions are globals as well. */

import { getArchiveReadPath, setArchiveReadPath } from '../archives/archive-reader';
import { formatBootTrace, listBootMarks } from '../core/boot-trace';
import { formatErrorReport, getErrorLog, recordError } from '../core/error-log';
import { currentBaseKey } from '../map/basemaps/layer-catalogue';
import * as hooks from '../map/map-hooks';
import { activeTool } from '../map/map-hooks';
import { currentMap, type MapView } from '../map/map-view';
import { isOverlayOn } from '../map/overlays/active-overlays';
import { setViewMode } from '../map/picker/view-mode-switch';
import { mapDiagnostics } from '../map/renderer/map-diagnostics';
import { registeredArchives } from '../map/renderer/registered-archives';
import { quarlTileHalo } from '../map/renderer/tile-halo';
import { quarlTileStats } from '../offline/tiles/worker-messages';

/** How archives of the native store are read: "bridge" or "http". Without a mode, it only tells. */
function switchArchiveReadPath(mode?: string): string {
  // Asking for the mode must leave the registered archives alone, so this returns before they are
  // cleared.
  if (mode === undefined) return getArchiveReadPath();
  // Cleared before the switch, so that no archive stays registered from the former path.
  registeredArchives().clear();
  return setArchiveReadPath(mode);
}

/**
 * The entry calls this before init, so that the error log and boot trace can be read even if
 * start-up fails. Functions are assigned and not their results, so each call tells the present
 * state.
 */
export function setPageGlobals(): void {
  Object.assign(globalThis, {
    quarlBootTrace: formatBootTrace,
    quarlBootMarks: listBootMarks,
    quarlErrors: getErrorLog,
    quarlErrorReport: formatErrorReport,
    quarlRecordError: recordError,
    quarlMapDiagnostics: mapDiagnostics,
    quarlTileHalo,
    quarlTileStats,
    quarlArchiveReadPath: switchArchiveReadPath,
  });
}

/**
 * `_quarlMap` is the map handed over here, while `__quarlGetMap` asks for the current one at each
 * call. `activeTool` is the hook, which panels.ts connects to the drawing tools later.
 */
export function publishMap(map: MapView): void {
  Object.assign(globalThis, {
    _quarlMap: map,
    __quarlGetMap: currentMap,
    __quarlBaseKey: currentBaseKey,
    __quarlDrawMode: activeTool,
    __quarlOverlayOn: isOverlayOn,
    __quarlSetViewMode: setViewMode,
  });
}

// Connected on import, so that the code that publishes the map needs only the hook and not this
// module.
hooks.publishMap.connect(publishMap);
