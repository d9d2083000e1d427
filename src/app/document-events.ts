/** The clicks and keys that count anywhere on the page, and the field with the map's title. */

import { recordError } from '../core/error-log';
import { settings } from '../core/settings/settings';
import { saveSettings } from '../core/settings/settings-storage';
import { closeGpsActionsMenu, isGpsActionsMenuOpen } from '../location/gps-actions-menu';
import { closeObjectMenu, resetRoutePlan } from '../map/map-hooks';
import { leaveLayerSheet } from '../map/picker/layers-panel';
import { hasUnsavedStrokes, resetDrawingTools, undoToolStep } from '../objects/drawing/tool-control';
import { undoableSteps } from '../objects/drawing/tool-state';
import { editingObject, leaveObjectEditor } from '../objects/editor/edit-dialog';
import { initDrawer } from '../shell/drawer';
import { isDialogOpen } from '../ui/dialogs';
import { runPageAction } from '../ui/page-actions';
import { coverPage, hideContextMenu, isDesktopLayout, leaveSheetOver } from '../ui/sheets';
import { closeBearingTool, endMeasureTool, exitPointInfo } from './event-hooks';

export function initEvents(): void {
  document.addEventListener('click', closeMenusOutside);
  document.addEventListener('keydown', handleKey);
  addEventListener('quarl:viewportchange', coverPage);
  document.getElementById('mapTitle')?.addEventListener('change', ({ target }) => {
    const field = target as HTMLInputElement;
    settings.mapTitle = field.value.trim() ? field.value : 'Untitled Map';
    field.value = settings.mapTitle;
    void saveSettings();
  });
  initDrawer();
}

function closeMenusOutside(event: MouseEvent): void {
  // The path still holds an element that its own click has removed from the page.
  const path = event.composedPath().filter((node) => node instanceof Element);
  const isOutside = (...selectors: string[]) => !path.some((element) => element.matches(selectors.join()));

  if (isOutside('#contextMenu')) hideContextMenu();
  if (!isDesktopLayout() && isOutside('#addObjWrap', '#addObjMenu', '#btnAdd')) void runPageAction('closeAddMenu');
  if (isOutside('#objCtxMenu', '.obj-menu-btn')) closeObjectMenu();
  if (!isDesktopLayout() && isOutside('#drawer', '#btnMenu', '#drawerOverlay')) void runPageAction('closeDrawer');
  if (isGpsActionsMenuOpen() && isOutside('#gpsActionsWrap')) closeGpsActionsMenu();
}

function handleKey(event: KeyboardEvent): void {
  // A dialog that has just closed on this key has prevented its default.
  if (event.defaultPrevented || isDialogOpen()) return;
  if (event.key === 'Escape') {
    if (!leaveObjectEditor() && !leaveLayerSheet() && !leaveSheetOver()) leaveEverything();
    return;
  }
  if (editingObject()) return;
  if (event.target instanceof Element && event.target.closest('input, textarea, select, [contenteditable]')) return;

  const hasCommand = event.ctrlKey || event.metaKey;
  const isUndo = hasCommand && !event.shiftKey && event.key.toLowerCase() === 'z';
  if (event.key === 'Backspace' || isUndo) {
    event.preventDefault();
    removeLastStep(isUndo);
  } else if (event.shiftKey && !hasCommand && !event.altKey) {
    const kind = new Map([
      ['m', 'marker'],
      ['l', 'line'],
      ['p', 'polygon'],
    ]).get(event.key.toLowerCase());
    if (!kind) return;
    event.preventDefault(); // the letter would go into the name of the new item
    void runPageAction('startAdd', kind);
  }
}

function removeLastStep(isUndo: boolean): void {
  if (undoableSteps().length > 0) undoToolStep();
  else if (isUndo) void runPageAction('quarlUndo');
}

/** Escape. Unsaved strokes are asked about first; otherwise every tool ends and every sheet closes, in this order. */
function leaveEverything(): void {
  if (hasUnsavedStrokes()) {
    void runPageAction('_qToolExit');
    return;
  }
  const isPhoneLayout = !isDesktopLayout();
  const steps: (string | (() => void))[] = [
    resetDrawingTools,
    hideContextMenu,
    endMeasureTool,
    exitPointInfo,
    'closeViewshedPanel',
    resetRoutePlan,
    closeBearingTool,
    closeObjectMenu,
    'closeAddMenu',
    'closeDrawer',
    ...(isPhoneLayout ? ['closeObjPanel', 'closeLayersPanel'] : []),
    'closeMeasure',
    'closeSavedMapsPanel',
    'closeMapDataPanel',
    'closeSettings',
    'closeGearPanel',
    'closeTeamPanel',
    'closeTeamSyncPanel',
    'closeTeamChatPanel',
    'closeMarkerDetail',
    () => void runPageAction('_finishMarkerMove', false),
    closeGpsActionsMenu,
    ...(isPhoneLayout ? ['closeSearch', 'closePluginsPanel', 'closePrintPanel'] : []),
  ];
  for (const step of steps) {
    if (typeof step === 'string') void runPageAction(step);
    else attempt(step);
  }
}

/** A tool that fails to end must not keep the rest open. */
function attempt(step: () => void): void {
  try {
    step();
  } catch (error) {
    recordError(error, 'escape-key');
  }
}
