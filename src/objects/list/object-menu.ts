/** The menu of an item in the list. */

import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import * as hooks from '../../map/map-hooks';
import { draw, html, icon, nothing } from '../../ui/markup';
import { handleMenuKey } from '../../ui/menu-keys';
import { closePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { leaveDrawingTool } from '../drawing/tool-control';
import { openObjectEditor } from '../editor/edit-dialog';
import { startMarkerMove } from '../marker/marker-move';
import { assignmentStatusLine, getNextAssignmentAction, setAssignmentStatus } from '../store/assignments';
import { deleteObject } from '../store/deletion';
import {
  getOwnTakIdentity,
  navigateToPoint,
  objectToGeoJsonFeature,
  openDirectionsTo,
  showPointInfo,
} from '../store/item-hooks';
import { addMapObject, changeItems } from '../store/local-changes';
import type { MapObject } from '../store/map-object';
import { isAssignmentKind } from '../store/object-kinds';
import { addRecord, findObject } from '../store/object-store';
import { exportObjectGeoJson } from './export-object';
import { _qMoveToFolderUI } from './folder-dialogs';
import { goToObject } from './go-to-object';

/**
 * Set when the menu opens: the button that gets the focus back, and how far the list was scrolled
 * then.
 */
const state = moduleState(() => ({ anchor: null as HTMLElement | null, scrollTop: 0 }));

/**
 * The open menu hangs on the body and not in the panel, so it wouldn't go away with the panel and
 * is closed first.
 */
export function closeObjPanel(): void {
  closeObjectMenu();
  closePanel('objPanel');
}

/**
 * Without `icon` the action's name is used as the icon, and without `isShown` the entry is shown.
 */
type MenuEntry = { action: string; label: string; icon?: string; isShown?: boolean; look?: 'primary' | 'danger' };

/**
 * Null for an item that is no assignment or has no assignment data, and when there is no next step
 * for this user. The menu asks when it opens, and `takeNextStep` asks again on the click.
 */
const nextStep = ({ type, sar }: MapObject) =>
  sar && isAssignmentKind(type) ? getNextAssignmentAction(sar, getOwnTakIdentity()) : null;

/**
 * The order here is the order in the menu. Each `action` must also be a key in `runObjectAction`,
 * or a click on it closes the menu and does nothing more.
 */
export function menuEntries(item: MapObject): MenuEntry[] {
  const step = nextStep(item);
  // Lines and areas without a `latlng` are not offered the actions that need one point.
  const hasPosition = Boolean(item.latlng);
  const entries: MenuEntry[] = [
    { action: 'teamstep', label: step?.label ?? '', icon: 'check', isShown: step !== null, look: 'primary' },
    { action: 'goto', label: translateText('Go To'), icon: 'br_center' },
    {
      action: 'pointinfo',
      label: translateText('Point Info'),
      icon: 'point_info',
      isShown: hasPosition && showPointInfo.exists(),
    },
    {
      action: 'directions',
      label: translateText('Directions'),
      icon: 'send',
      isShown: hasPosition && openDirectionsTo.exists(),
    },
    {
      action: 'navigate',
      label: translateText('Navigate To'),
      icon: 'cm_navigate',
      isShown: hasPosition && navigateToPoint.exists(),
    },
    { action: 'transform', label: translateText('Transform'), icon: 'transform', isShown: hasPosition },
    { action: 'edit', label: translateText('Edit') },
    { action: 'duplicate', label: translateText('Duplicate') },
    { action: 'export', label: translateText('Export'), isShown: objectToGeoJsonFeature.exists() },
    { action: 'folder', label: translateText('Move to Folder…'), icon: 'map_layers' },
    { action: 'delete', label: translateText('Delete'), look: 'danger' },
  ];
  // The default matters: entries that don't mention `isShown` would be dropped without it.
  return entries.filter(({ isShown = true }) => isShown);
}

/** The part of the window that the keyboard leaves free, inset by the margin. */
export function menuViewportRect(margin = 8): { left: number; top: number; right: number; bottom: number } {
  // Falls back to the whole window where there is no visual viewport. For one of 400 by 500 at the
  // origin, the margin of 8 gives left 8, top 8, right 392 and bottom 492.
  const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = visualViewport ?? {};
  return {
    left: offsetLeft + margin,
    top: offsetTop + margin,
    right: offsetLeft + width - margin,
    bottom: offsetTop + height - margin,
  };
}

/** Moves the menu left or up as far as it takes to fit into the window. */
function placeMenu(menu: HTMLElement, left: number, top: number, width: number, height: number): void {
  const room = menuViewportRect();
  // With room from 8 to 392, a menu 100 wide that wants to start at 350 is moved to 292. The outer
  // `max` wins for a menu wider than the room, so its beginning stays in view.
  menu.style.left = `${Math.max(room.left, Math.min(left, room.right - width))}px`;
  menu.style.top = `${Math.max(room.top, Math.min(top, room.bottom - height))}px`;
}

export function openObjectMenu(id: unknown, anchor: HTMLElement): void {
  // Closes the menu of another row first, while the state still holds that row's button.
  closeObjectMenu();
  const item = findObject(id);
  const menu = document.getElementById('objCtxMenu');
  if (!item || !menu) return;
  document.body.append(menu); // a panel that moves would move it too
  const entry = ({ action, label, icon: glyph = action, look }: MenuEntry) => html`
    <button type="button" role="menuitem" class=${look ?? nothing} @click=${() => chooseAction(id, action)}>
      ${icon(glyph, 18)}<span>${label}</span>
    </button>
  `;
  // Entries and the class `open` come before the measuring below, which needs the menu at its
  // final size.
  draw(menu, html`${menuEntries(item).map(entry)}`);
  menu.setAttribute('aria-label', item.name);
  menu.addEventListener('keydown', handleKey);
  menu.classList.add('open');

  const { top, right, bottom } = anchor.getBoundingClientRect();
  const { offsetWidth: width = 0, offsetHeight: height = 0 } = menu;
  const room = menuViewportRect();
  const above = top - 4 - height;
  // Below the button if it fits there, or if there is no room above either. With the button from
  // 700 to 740, a menu 200 high and room down to 792, the lower edge would be at 944, so the menu
  // goes above, at 496.
  const isBelow = bottom + 4 + height <= room.bottom || above < room.top;
  // The right edges of menu and button are in line, unless that would leave the window.
  placeMenu(menu, right - width, isBelow ? bottom + 4 : above, width, height);
  state.anchor = anchor;
  const list = anchor.closest('#objScroll');
  // Taken before the listener is added, since `closeWhenScrolled` compares with it.
  state.scrollTop = list?.scrollTop ?? 0;
  list?.addEventListener('scroll', closeWhenScrolled, { passive: true });
  // The arrow keys need the focus inside the menu. Scrolling is prevented because it could close
  // the menu at once.
  menu.querySelector('button')?.focus({ preventScroll: true });
}

/** Away from its row, the menu wouldn't say what it deletes. The event can be late, of scrolling before it opened. */
function closeWhenScrolled({ currentTarget }: Event): void {
  if ((currentTarget as HTMLElement).scrollTop !== state.scrollTop) closeObjectMenu();
}

/**
 * Does nothing without a document or when no menu is open, so it can be called at any time, also
 * by late scroll events.
 */
export function closeObjectMenu(): void {
  const menu = globalThis.document?.getElementById('objCtxMenu');
  if (!menu?.classList.contains('open')) return;
  // Asked before the buttons are removed, because the focus goes with them. If it was elsewhere,
  // it is left there.
  const hadFocus = menu.contains(document.activeElement);
  menu.classList.remove('open');
  draw(menu, nothing);
  if (hadFocus) state.anchor?.focus({ preventScroll: true });
  state.anchor = null;
}

/** One function for every opening: the menu's element keeps its listeners. */
function handleKey(event: KeyboardEvent): void {
  handleMenuKey(event, event.currentTarget as HTMLElement, closeObjectMenu);
}

function chooseAction(id: unknown, action: string): void {
  // The menu closes first, so the focus is back on the row's button before the action opens a
  // dialog or closes the panel.
  closeObjectMenu();
  runObjectAction(id, action);
}

/** Nothing for an item that has been deleted meanwhile. */
export function runObjectAction(id: unknown, action: string): void {
  // Looked up at the click and not when the menu opened, so the action works on the item as it is
  // now.
  const item = findObject(id);
  if (!item) return;
  const { latlng } = item;
  const name = item.name || translateText('Marker');
  // Wraps the actions that need the map or the editor: the panel closes before they run. The
  // others, such as duplicating, leave the list open.
  const leave = (run: () => void) => (): void => {
    closeObjPanel();
    run();
  };
  // Hands the position to the action. Should there be none, the panel still closes but the action
  // doesn't run.
  const atPosition = (run: (point: NonNullable<typeof latlng>) => void) => leave(() => latlng && run(latlng));
  // Only functions are stored here; nothing runs until one is picked below. Moving a marker waits
  // for the drawing tool and doesn't start if that one isn't left. The editor gets a copy, so
  // setting a field on it doesn't touch the stored item.
  const actions = new Map<string, () => unknown>([
    ['teamstep', () => takeNextStep(item)],
    ['goto', leave(() => goToObject(item))],
    ['pointinfo', atPosition((point) => showPointInfo(point))],
    ['directions', atPosition(({ lat, lng }) => openDirectionsTo(lat, lng, name))],
    ['navigate', atPosition((point) => navigateToPoint(point, name))],
    ['transform', atPosition(async () => (await leaveDrawingTool()) && startMarkerMove(item))],
    ['edit', leave(() => openObjectEditor({ ...item }))],
    ['duplicate', () => duplicateObject(item)],
    ['export', () => exportObjectGeoJson(item)],
    ['folder', () => _qMoveToFolderUI(item.id)],
    ['delete', () => deleteObject(item.id)],
  ]);
  // An unknown action is ignored.
  actions.get(action)?.();
}

/**
 * The copy is in the same folder or in none. It is an item of its own: under the TAK id of the original it would replace
 * that one there.
 */
function duplicateObject(item: MapObject): void {
  // The deep clone gives the copy its own points and radii. The four fields taken out tie the
  // original to its id, to TAK and to its last sync; everything else is kept, the folder included.
  const { id: _, takUid: _uid, takType: _type, syncedAt: _synced, ...fields } = structuredClone(item);
  // “Rings” becomes “Rings (copy)”.
  addMapObject({ ...fields, name: `${item.name} (copy)` }, addRecord);
}

/** The assignee acknowledges, starts or completes the assignment. */
function takeNextStep(item: MapObject): void {
  // The item may have changed while the menu was open, so the step is worked out again. If there
  // is none any more, nothing happens.
  const step = nextStep(item);
  if (!step || !item.sar) return;
  // The result goes through `changeItems` instead of being written into the item here, so it takes
  // the same way as other local changes.
  const sar = setAssignmentStatus(item.sar, step.status, getOwnTakIdentity(), new Date());
  changeItems([item], { sar });
  // Without a status line to show, the message is the name of the new status.
  showToast(assignmentStatusLine(sar) || translateText(step.status), 3000);
}

// Done once, when the module loads: the map's code can then close the menu through the hook
// without importing this module.
hooks.closeObjectMenu.connect(closeObjectMenu);
