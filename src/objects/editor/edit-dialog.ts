/** Where items are named, described, filed and styled. Nothing is written before Save. */

import { parseCoordinateText } from '../../core/geo/coordinate-parse';
import { toLatLng } from '../../core/geo/geo-helpers';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isInFreeView, keepInFreeView } from '../../map/camera/free-view';
import { toLatLngBounds } from '../../map/lat-lng-bounds';
import * as hooks from '../../map/map-hooks';
import { dropKeptChoices } from '../../ui/kept-choices';
import { closePanel, isPanelOpen, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { pushUndoWithSnack } from '../../ui/undo-banner';
import { clearMarkerPreview, showMarkerPreview, updateMarkerPreview } from '../layers/marker-preview';
import { previewShape } from '../layers/object-layers';
import { pinIconOf } from '../layers/pin-names';
import { normalizeHexColor } from '../store/item-colors';
import { endMarkerMove, navigateAlongLine, showElevationProfile } from '../store/item-hooks';
import { addNewItem, changeItems, type ItemChanges } from '../store/local-changes';
import type { MapObject, NewMapObject } from '../store/map-object';
import { isAssignmentKind, kindOf, kindTitle } from '../store/object-kinds';
import { findFolder, findObject, objectFolders } from '../store/object-store';
import { readAssignment, showAssignment } from './assignment-section';
import { chooseEntry, fillChoices } from './choices';
import { readClue, showClue } from './clue-section';
import {
  type FormChanges,
  formChanges,
  isFieldChanged,
  isFormChanged,
  repeatFormChanges,
  startFormChanges,
} from './form-changes';
import { control, element } from './form-elements';
import { changeItemStyle, itemStyle, onItemStyleChange } from './item-style';
import { closeEditStyle, isStyleEdited } from './style-editor';
import '../../ui/edit-form.css';
import './edit-dialog.css';

const doubleClickTime = 500; // milliseconds

const state = moduleState(() => ({
  record: null as NewMapObject | null,
  /** Records that arrived while another one was edited, such as a marker for a position that took long to find. */
  waiting: [] as Parameters<typeof openObjectEditor>[],
  openedAt: 0,
}));

/** The record in the dialog; null while it is closed. */
export const editingObject = (): NewMapObject | null => state.record;

const hasPin = (type: string): boolean => kindOf(type).pin !== undefined;
const formatPosition = ({ lat, lng }: LatLng): string => `${lat.toFixed(6)}, ${lng.toFixed(6)}`;

/** A record without an id becomes a new item when it is saved. `changes` are those of an earlier time. */
export function openObjectEditor(record: NewMapObject, changes?: FormChanges): void {
  if (state.record) {
    state.waiting.push([record, changes]);
    return;
  }
  endMarkerMove(); // the preview is for one item at a time
  state.record = record;
  state.openedAt = Date.now();
  element('editTitle').textContent = `${record.id ? 'Edit' : 'New'} ${kindTitle(record.type)}`;
  startStyle(record);
  fillForm(record);
  startFormChanges();
  if (changes) repeatFormChanges(changes);
  openDialog(record);
  control('edName').focus({ preventScroll: true });
  showPreview();
}

/** For a new pin it starts low, with the fields below the name on scroll, so that much of the map is in sight. */
function openDialog({ id, type, latlng, latlngs }: NewMapObject): void {
  const dialog = element('editDialog');
  const fields = dialog.querySelector('.ct-sheet-body');
  dialog.classList.toggle('edit-low', !id && hasPin(type));
  fields?.addEventListener('scroll', growOnScroll);
  openPanelOver('editDialog');
  fields?.scrollTo(0, 0);
  if (hasPin(type) && latlng) keepInFreeView(toLatLng(latlng), 'editDialog');
  const drawn = hasPin(type) || id ? null : (latlngs ?? latlng);
  if (!drawn) return;
  const middle = toLatLngBounds(drawn).getCenter();
  const start = toLatLng(latlngs?.[0] ?? latlng ?? middle);
  const shown = isInFreeView(start, []) ? start : middle; // a line can lead far out of the view
  if (!isInFreeView(middle) && !isInFreeView(shown)) keepInFreeView(shown, 'editDialog');
}

function growOnScroll({ currentTarget }: Event): void {
  if ((currentTarget as HTMLElement).scrollTop > 0) element('editDialog').classList.remove('edit-low');
}

function startStyle({ type, color, pinIcon, iconSize }: NewMapObject): void {
  onItemStyleChange(showStyle);
  changeItemStyle({
    color: normalizeHexColor(color, kindOf(type).color),
    pinIcon: hasPin(type) ? pinIconOf(type, pinIcon) : null,
    iconSize: Number(iconSize) || 1,
  });
}

function showStyle(): void {
  element('edStyleSwatch').style.background = itemStyle().color;
  if (isPanelOpen('editDialog')) showPreview();
}

function fillForm(record: NewMapObject): void {
  const { type, latlng } = record;
  const form = element('editForm') as HTMLFormElement;
  dropKeptChoices(form);
  form.reset();
  control('edName').value = record.name ?? '';
  control('edDesc').value = record.desc ?? '';

  element('edCoordsField').hidden = !(hasPin(type) && latlng);
  control('edCoords').value = latlng ? formatPosition(toLatLng(latlng)) : '';
  previewHint('');

  const folder = control<HTMLSelectElement>('edFolder');
  fillChoices(folder, translateText('— No folder —'), objectFolders());
  chooseEntry(folder, record.folderId);

  element('sarFields').hidden = !isAssignmentKind(type);
  if (isAssignmentKind(type)) showAssignment(record.sar ?? {});
  element('clueFields').hidden = type !== 'clue';
  if (type === 'clue') showClue(record.clue ?? {});

  const isPath = kindOf(type).isPath && linePoints(record).length >= 2;
  element('edNavigateBtn').hidden = !navigateAlongLine.exists();
  element('edProfileBtn').hidden = !showElevationProfile.exists();
  element('edNavigateRow').hidden =
    !record.id || !isPath || !(navigateAlongLine.exists() || showElevationProfile.exists());
}

/** A new item is on the map while it is made. */
function showPreview(): void {
  const { id, type, latlng, ...shape } = state.record ?? { id: null, type: '' };
  if (!id && hasPin(type) && latlng) {
    const shown = parsePosition(control('edCoords').value) ?? toLatLng(latlng);
    showMarkerPreview({ latlng: shown, type, ...itemStyle() });
  } else clearMarkerPreview();
  previewShape(state.record && !id && !hasPin(type) ? { ...shape, type, latlng, color: itemStyle().color } : null);
}

/** Leaves the dialog without saving. What is lost by it can be had back with Undo. */
export function closeEditDialog(): void {
  const { record } = state;
  if (record && hasSomethingToLose()) {
    const changes = formChanges();
    const label = isDrawing(record) ? translateText('Discarded drawing') : translateText('Discarded changes');
    pushUndoWithSnack(label, () => openObjectEditor({ ...record, ...findObject(record.id) }, changes));
    forgetTypedPosition(record);
  }
  leaveDialog();
}

/** New, and made of more than a tap. */
const isDrawing = ({ id, type }: NewMapObject): boolean => !id && !hasPin(type);

const hasSomethingToLose = (): boolean => state.record !== null && (isDrawing(state.record) || isFormChanged());

/** A position that was typed is given up with the rest, and the map goes back from there as well. */
function forgetTypedPosition({ id, type, latlng }: NewMapObject): void {
  if (!id && hasPin(type) && latlng) keepInFreeView(toLatLng(latlng), 'editDialog');
}

function leaveDialog(): void {
  if (isPanelOpen('editStyleDialog')) closeEditStyle();
  closePanel('editDialog');
  state.record = null;
  showPreview();
  const next = state.waiting.shift();
  if (next) openObjectEditor(...next);
}

/** Leaves the style editor or the dialog, whichever is on top; false when neither is open. */
export function leaveObjectEditor(): boolean {
  if (isPanelOpen('editStyleDialog')) closeEditStyle(true);
  else if (isPanelOpen('editDialog')) closeEditDialog();
  else return false;
  return true;
}

/**
 * Leaves what is on top, unless that would lose something; false when nothing is open. The dialog often opens on the
 * first click of a double click, whose second one must not close it.
 */
export function clickBesideEditor(): boolean {
  if (!state.record) return false;
  const losesSomething = isPanelOpen('editStyleDialog') ? isStyleEdited() : hasSomethingToLose();
  if (!losesSomething && Date.now() - state.openedAt >= doubleClickTime) leaveObjectEditor();
  return true;
}

/** An item that was deleted in the meantime stays deleted. */
export function saveEditDialog(): void {
  const { record } = state;
  if (!record) return;
  if (isFieldChanged('edCoords') && control('edCoords').value.trim() && !readPosition()) {
    showToast(translateText('The coordinates can’t be read. The item stays where it was.'), { type: 'warn' });
  }
  if (!record.id) addNewItem({ ...record, ...readForm(record) });
  else if (isFormChanged()) changeItems([{ id: record.id }], readForm);
  leaveDialog();
}

/**
 * The fields that Save writes: all of a new item, and of one that exists those that the user has changed. Others may
 * have changed the rest while the dialog was open.
 */
function readForm(item: NewMapObject): ItemChanges {
  const { type, id } = item;
  const isWritten = (field: string): boolean => !id || isFieldChanged(field);
  const { pinIcon, ...style } = id ? formChanges().style : itemStyle();
  const position = readPosition();
  return {
    ...(isWritten('edName') && { name: control('edName').value.trim() || (id ? item.name : '') }),
    ...(isWritten('edDesc') && { desc: control('edDesc').value.trim() }),
    ...(isWritten('edFolder') && { folderId: readFolder() }),
    ...style,
    ...(pinIcon && { pinIcon }),
    ...(position && { latlng: position }),
    ...(isAssignmentKind(type) && { sar: readAssignment(item.sar ?? {}, isWritten) }),
    ...(type === 'clue' && { clue: readClue(item.clue ?? {}, isWritten) }),
  };
}

/** A folder that isn't on this device is kept. */
function readFolder(): MapObject['folderId'] {
  const { value } = control('edFolder');
  return value ? (findFolder(value)?.id ?? state.record?.folderId) : null;
}

/** Null when the user typed no other position, or none that can be read. */
function readPosition(): LatLng | null {
  return isFieldChanged('edCoords') ? parsePosition(control('edCoords').value) : null;
}

function parsePosition(text: string): LatLng | null {
  const point = parseCoordinateText(text.trim());
  return point && { lat: point.lat, lng: point.lng };
}

export function previewCoordMove(text: string): void {
  const latlng = parsePosition(text);
  if (latlng) {
    previewHint(`✓ Valid — ${latlng.lat.toFixed(5)}, ${latlng.lng.toFixed(5)}`, true);
    updateMarkerPreview({ latlng });
    if (!state.record?.id) keepInFreeView(latlng, 'editDialog');
  } else {
    previewHint(text.trim().length > 3 ? '⚠ Invalid coordinate format' : '');
  }
}

function previewHint(text: string, isValid = false): void {
  const hint = element('edCoordsHint');
  hint.textContent = text;
  hint.classList.toggle('valid', isValid);
}

// The navigate row

const linePoints = ({ latlngs }: NewMapObject): LatLng[] => (latlngs ?? []).map((point) => toLatLng(point));

export function navigateAlongFromEdit(): void {
  const { record } = state;
  if (!record || linePoints(record).length < 2) return;
  closeEditDialog();
  navigateAlongLine(linePoints(record), record.name || 'Route');
}

export function showElevationProfileFromEdit(): void {
  const { record } = state;
  if (!record || linePoints(record).length < 2) return;
  const { name, startedAt, endedAt } = record;
  closeEditDialog();
  showElevationProfile({ points: linePoints(record), name: name || 'Route', startedAt, endedAt });
}

hooks.clickBesideEditor.connect(clickBesideEditor);
