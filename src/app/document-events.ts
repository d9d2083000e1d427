/** The clicks and keys that count anywhere on the page, and the field with the map's title. */

import { attempt } from '../core/error-log';
import { shownMapTitle } from '../core/settings/map-title';
import { settings } from '../core/settings/settings';
import { saveSettings } from '../core/settings/settings-storage';
import { closeObjectMenu } from '../map/map-hooks';
import { hasUnsavedStrokes, sketch, undoableSteps } from '../objects/drawing/tool-state';
import { endMarkerMove } from '../objects/store/item-hooks';
import { loadedAction, pageAction } from '../ui/page-actions';
import { isForPage, shortcutKey } from '../ui/page-keys';
import {
  closeSheetsOnEscape,
  coverPage,
  hideContextMenu,
  isDesktopLayout,
  isDialogOpen,
  leaveSheetOver,
} from '../ui/sheets';

const startAdd = pageAction<[kind: string]>('startAdd');
const quarlUndo = pageAction('quarlUndo');
const closeAddMenu = loadedAction('closeAddMenu');
const closeDrawer = loadedAction('closeDrawer');
const closeGpsActionsMenu = loadedAction('closeGpsActionsMenu');

export function initEvents(): void {
  document.addEventListener('click', closeMenusOutside);
  document.addEventListener('keydown', handleKey);
  addEventListener('quarl:viewportchange', coverPage);
  document.getElementById('mapTitle')?.addEventListener('change', ({ target }) => {
    const field = target as HTMLInputElement;
    settings.mapTitle = field.value.trim() ? field.value : 'Untitled Map';
    field.value = shownMapTitle();
    void saveSettings();
  });
}

function closeMenusOutside(event: MouseEvent): void {
  // The path still holds an element that its own click has removed from the page.
  const path = event.composedPath().filter((node) => node instanceof Element);
  const isOutside = (...selectors: string[]) => !path.some((element) => element.matches(selectors.join()));

  if (isOutside('#contextMenu')) hideContextMenu();
  if (!isDesktopLayout() && isOutside('#addObjWrap', '#addObjMenu', '#btnAdd')) closeAddMenu();
  if (isOutside('#objCtxMenu', '.obj-menu-btn')) closeObjectMenu();
  if (!isDesktopLayout() && isOutside('#drawer', '#btnMenu', '#drawerOverlay')) closeDrawer();
  if (isOutside('#gpsActionsWrap')) closeGpsActionsMenu();
}

function handleKey(event: KeyboardEvent): void {
  // A dialog that has just closed on this key has prevented its default.
  if (event.defaultPrevented || isDialogOpen()) return;
  if (event.key === 'Escape') {
    if (!leaveSheetOver()) leaveEverything();
    return;
  }
  if (!isForPage(event)) return;

  const hasCommand = event.ctrlKey || event.metaKey;
  const isUndo = hasCommand && !event.shiftKey && shortcutKey(event).toLowerCase() === 'z';
  if (event.key === 'Backspace' || isUndo) {
    event.preventDefault();
    removeLastStep(isUndo);
  } else if (event.shiftKey && !hasCommand && !event.altKey) {
    const kind = new Map([
      ['m', 'marker'],
      ['l', 'line'],
      ['p', 'polygon'],
    ]).get(shortcutKey(event).toLowerCase());
    if (!kind) return;
    event.preventDefault(); // the letter would go into the name of the new item
    void startAdd(kind);
  }
}

function removeLastStep(isUndo: boolean): void {
  if (undoableSteps().length > 0) loadedAction('_qToolUndo')();
  else if (isUndo) void quarlUndo();
}

/** Escape. Waiting for a point ends alone, and unsaved strokes are asked about; otherwise every tool ends and every sheet closes, in this order. */
function leaveEverything(): void {
  if (sketch.pick || hasUnsavedStrokes()) {
    loadedAction('_qToolExit')();
    return;
  }
  const steps: (() => void)[] = [
    loadedAction('resetDrawingTools'),
    hideContextMenu,
    closeObjectMenu,
    closeSheetsOrMeasurement,
    endMarkerMove,
    closeGpsActionsMenu,
  ];
  for (const step of steps) void attempt('escape-key', step); // a tool that fails to end must not keep the rest open
}

/** What was measured stays while the key closes a panel, such as that of the basemaps. */
function closeSheetsOrMeasurement(): void {
  if (!closeSheetsOnEscape()) loadedAction('dismissMeasure')();
}
