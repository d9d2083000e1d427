/*
 * Runs the edit dialog in a real page frame, from opening a record through typing to Save, Cancel
 * or Undo, and checks what ends up in the object store. Helpers fill fields and click the dialog's
 * own buttons, so the page actions and form tracking take part as well. Before each test the
 * stores are replaced and the page frame is shown anew, and the tests rely on that when they take
 * the first or last item. Further tests cover changes made elsewhere meanwhile, records that wait
 * their turn, clicks beside the dialog, and the map view.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { recordSent } from '../../testing/item-feed';
import '../../app/design/tokens.css';
import '../../app/design/controls.css';
import { isViewBorrowed } from '../../map/camera/borrowed-view';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions, bindControls } from '../../ui/page-actions';
import { isPanelOpen } from '../../ui/sheets';
import { quarlUndo } from '../../ui/undo-banner';
import type { MapObject, NewMapObject } from '../store/map-object';
import {
  createMapObject,
  findFolder,
  findObject,
  mapObjects,
  replaceFolders,
  replaceObjects,
  replacePeriods,
} from '../store/object-store';
import { editingObject, openObjectEditor, saveEditDialog } from './edit-dialog';
import * as editor from './feature';

const points = [
  { lat: 46.5, lng: 8 },
  { lat: 46.6, lng: 8.1 },
  { lat: 46.5, lng: 8.2 },
];
const element = (id: string) => document.getElementById(id) as HTMLInputElement;
/**
 * A missing button is passed over without an error, so such a mistake only shows in the
 * expectations that follow.
 */
const click = (action: string) => document.querySelector<HTMLElement>(`#editDialog [data-click=${action}]`)?.click();

/**
 * Setting a value from code fires no event, so the input event is sent by hand. It bubbles, as one
 * from real typing does.
 */
function type(id: string, text: string): void {
  element(id).value = text;
  element(id).dispatchEvent(new Event('input', { bubbles: true }));
}

/** Opens the dialog on a copy of the item, as the map does. */
function edit(item: MapObject, values: Record<string, string> = {}): MapObject | undefined {
  // With a copy in the dialog, whatever changes in the stored item must have come through Save,
  // which finds it by id.
  openObjectEditor({ ...item });
  for (const [id, text] of Object.entries(values)) type(id, text);
  click('saveEditDialog');
  return findObject(item.id);
}

/**
 * The record has no id, so Save adds an item, and the newest one is the last in the store.
 */
function add(record: NewMapObject, values: Record<string, string> = {}): MapObject | undefined {
  openObjectEditor(record);
  for (const [id, text] of Object.entries(values)) type(id, text);
  click('saveEditDialog');
  return mapObjects().at(-1);
}

beforeAll(() => addPageActions(editor));
beforeEach(() => {
  replaceObjects([]);
  // The fraction matters: a select holds text, and readFolder has to bring back the numeric id of
  // the folder.
  replaceFolders([{ id: 1700000000000.25, name: 'Night search', visible: true }]);
  replacePeriods([{ id: 7.5, name: 'Day 1', color: '#111827', thickness: 3, opacity: 1, visible: true }]);
  showPageFrame();
  bindControls(document);
});

test('a new marker gets what the form says, or the usual name and folder', () => {
  const marker = { type: 'marker', latlng: points[0], color: '#2563eb' };
  const named = add(marker, { edName: ' Camp ', edDesc: 'dry', edCoords: '47.25, 9.5', edFolder: '1700000000000.25' });
  expect(named).toMatchObject({
    name: 'Camp',
    desc: 'dry',
    color: '#2563eb',
    pinIcon: 'pt_dot',
    latlng: { lat: 47.25, lng: 9.5 },
    folderId: 1700000000000.25,
  });
  // Nothing is typed here, so the position comes from the record, and the name and folder are
  // filled in on saving.
  const unnamed = add(marker);
  expect(unnamed).toMatchObject({ name: 'Marker 2', latlng: points[0] });
  expect(findFolder(unnamed?.folderId)?.name).toBe('Markers');
  expect(isPanelOpen('editDialog')).toBe(false);
});

// The emptied name falls back to the old one, while the emptied description is really cleared.
// Colour, pin, position and folder all hold something the form would shorten or replace, so they
// survive only because unchanged fields aren't written.
test('saving an item publishes it once, and keeps what the form cannot show', async () => {
  const sent = recordSent();
  const item = createMapObject({
    type: 'marker',
    name: 'Hut',
    desc: 'old',
    color: '#2563eb80',
    pinIcon: 'pin-of-a-later-version',
    latlng: { lat: 46.123456789, lng: 8 },
    folderId: 'folder-elsewhere',
  });
  // Saving writes into the stored item itself, so its earlier state has to be copied first.
  const before = { ...item };
  expect(edit(item, { edName: '', edDesc: '' })).toEqual({
    ...before,
    desc: '',
    updatedAt: expect.any(Number),
  });
  expect(sent).toEqual([`+${item.id}`]);
  expect(edit(item, { edFolder: '1700000000000.25' })?.folderId).toBe(1700000000000.25);
  // Saving without a change keeps the folder, whereas choosing the empty entry in the next step
  // clears it to null.
  expect(edit(item)?.folderId).toBe(1700000000000.25);
  expect(edit(item, { edFolder: '' })?.folderId).toBeNull();
});

// The coordinates field is shared by all items. What was typed for the marker must count neither
// as text nor as a change once the line is opened.
test('a line that is saved after a marker gets no position', () => {
  const marker = createMapObject({ type: 'marker', latlng: points[0] });
  edit(marker, { edCoords: '47.25, 9.5' });
  const line = createMapObject({ type: 'line', latlngs: points });
  expect(edit(line)).not.toHaveProperty('latlng.lat');
  expect(element('edCoordsField').hidden).toBe(true);
});

test('an assignment keeps the words of another language, and loses an acknowledgement that no longer counts', () => {
  const sar = { Resource: 'Bodenteam', OpPeriod: 'elsewhere', Status: 'Acknowledged', AcknowledgedBy: 'K', Team: '5' };
  const area = createMapObject({ type: 'assignment-area', latlngs: points, sar });
  // Only the frequency is typed, so the status stays as it is and the acknowledgement is kept with
  // it.
  expect(edit(area, { sarFreq1: '155.340' })?.sar).toEqual({ ...sar, Freq1: '155.340' });
  expect(edit(area, { sarStatus: 'Assigned', sarOpPeriod: '7.5' })?.sar).toMatchObject({
    Resource: 'Bodenteam',
    OpPeriod: '7.5',
    Status: 'Assigned',
  });
  // The partial match above would let an extra property pass, so its absence is checked
  // separately.
  expect(area.sar).not.toHaveProperty('AcknowledgedBy');
});

test('what others change while the dialog is open stays, unless the user changes it too', () => {
  const sar = { Status: 'Assigned', Freq1: '155.340', AssignedTo: 'Team 3' };
  const area = createMapObject({ type: 'assignment-area', name: 'Area 1', latlngs: points, sar });
  openObjectEditor({ ...area });
  type('edDesc', 'Steep');
  type('sarFreq1', '151.000');
  // Stands for a change from elsewhere: it goes to the stored item, while the dialog still shows
  // the copy from before.
  Object.assign(area, {
    name: 'Area 1 north',
    sar: { ...sar, Status: 'In Progress', Freq1: '156.000', Freq2: '157.000' },
  });
  click('saveEditDialog');
  expect(area).toMatchObject({ name: 'Area 1 north', desc: 'Steep' });
  // The frequency was changed on both sides, and the typed 151.000 wins over 156.000. The status
  // and second frequency come from the other change, and the team was touched by neither.
  expect(area.sar).toEqual({ Status: 'In Progress', AssignedTo: 'Team 3', Freq1: '151.000', Freq2: '157.000' });
});

test('a team size that is no number is shown and kept', () => {
  const sar = { TeamSize: '4-6' };
  const area = createMapObject({ type: 'assignment-area', latlngs: points, sar });
  // Nothing is typed, so nothing is written and the range survives; the next step replaces it with
  // the text 5.
  expect(edit(area)?.sar?.TeamSize).toBe('4-6');
  expect(edit(area, { sarTeamSize: '5' })?.sar?.TeamSize).toBe('5');
});

test('nothing of one assignment or clue is left in the next one', () => {
  const sar = { Status: 'Assigned', AssignedTo: 'Team 3', Freq1: '155.340', Resource: 'Bodenteam', Priority: 'High' };
  edit(createMapObject({ type: 'assignment-line', latlngs: points, sar }));
  // A new item writes all its fields, so anything left in the form from the assignment before
  // would turn up in this one.
  openObjectEditor({ type: 'assignment-line', latlngs: points });
  expect(element('sarAckLine').hidden).toBe(true);
  saveEditDialog();
  expect(mapObjects().at(-1)?.sar).toMatchObject({
    Status: 'Draft',
    AssignedTo: '',
    Freq1: '',
    Resource: 'Ground',
    Priority: 'Low',
    OpPeriod: '',
  });

  const assignment = mapObjects()[0];
  // The form has no field for foundBy. It stays because readClue starts from the existing details,
  // and the new clue further down must not inherit it.
  const clue = {
    instructions: 'ignore',
    location: 'under a rock',
    foundBy: 'Ann',
    assignmentId: String(assignment.id),
  };
  const first = createMapObject({ type: 'clue', latlng: points[0], clue });
  expect(edit(first)?.clue).toEqual(clue);
  expect(add({ type: 'clue', latlng: points[0] })?.clue).toEqual({
    instructions: 'collect',
    location: '',
    assignmentId: null,
  });
});

test('cancelling changes nothing, and an item that was deleted meanwhile stays deleted', () => {
  const item = createMapObject({ type: 'marker', name: 'Hut', latlng: points[0] });
  openObjectEditor({ ...item });
  type('edName', 'Other');
  click('closeEditDialog');
  expect(findObject(item.id)?.name).toBe('Hut');
  openObjectEditor({ ...item });
  // The record in the dialog still has its id, so Save treats it as an existing item and doesn't
  // add it again.
  replaceObjects([]);
  click('saveEditDialog');
  expect(mapObjects()).toEqual([]);
});

test.each(['phone', 'desktop'])('on a %s, no coordinates of another place stand beside the item’s', (shell) => {
  document.documentElement.dataset.shell = shell;
  openObjectEditor({ type: 'marker', latlng: points[0] });
  // Must be read while the dialog is open, since it is the open dialog that hides them. The
  // attribute is removed afterwards so that later tests don't inherit the layout.
  const readouts = ['coordBox', 'mapCrosshair'].map((id) => getComputedStyle(element(id)).visibility);
  click('closeEditDialog');
  delete document.documentElement.dataset.shell;
  expect(readouts).toEqual(['hidden', 'hidden']);
});

// The faked clock also drives Date.now. At 300 ms the click falls within the 500 ms for a double
// click and is ignored; at 600 ms it closes the dialog, as nothing was typed.
test('the click after the one that opened the dialog does not close it', () => {
  vi.useFakeTimers();
  openObjectEditor({ type: 'marker', latlng: points[0] });
  vi.advanceTimersByTime(300);
  element('editBackdrop').click();
  expect(isPanelOpen('editDialog')).toBe(true);
  vi.advanceTimersByTime(300);
  element('editBackdrop').click();
  expect(isPanelOpen('editDialog')).toBe(false);
});

test.each<[string, NewMapObject, string]>([
  ['a drawing', { type: 'line', latlngs: points }, ''],
  ['a typed text', { type: 'marker', latlng: points[0] }, 'Camp'],
])('a click beside the dialog keeps %s, and after Cancel it can be had back', async (_, record, name) => {
  // Only the date is faked, so that promises and timers behind Undo run as usual.
  vi.useFakeTimers({ toFake: ['Date'] });
  openObjectEditor(record);
  if (name) type('edName', name);
  // Well past the double click time, so only the possible loss can keep the dialog open. A drawing
  // counts as a loss even when nothing was typed.
  vi.advanceTimersByTime(1000);
  element('editBackdrop').click();
  expect(isPanelOpen('editDialog')).toBe(true);
  click('closeEditDialog');
  expect(isPanelOpen('editDialog')).toBe(false);
  await quarlUndo();
  // The record comes back as it was; the typed name is put into the form again and reaches the
  // item with Save.
  expect(editingObject()).toEqual(record);
  click('saveEditDialog');
  expect(mapObjects()).toMatchObject([{ ...record, name: name || 'Line 1' }]);
});

// Three characters are still too few to complain about. 95 is beyond the highest latitude, so that
// pair is refused although its form is right.
test('the hint tells from the fourth character on whether coordinates can be read', () => {
  openObjectEditor({ type: 'marker', latlng: points[0] });
  for (const [text, hint] of [
    ['abc', ''],
    ['abcd', '⚠ Invalid coordinate format'],
    ['95, 200', '⚠ Invalid coordinate format'],
    ['47.25, 9.5', '✓ Valid — 47.25000, 9.50000'],
  ]) {
    type('edCoords', text);
    expect(element('edCoordsHint').textContent).toBe(hint);
  }
});

test('a record that arrives while another is edited waits for its turn', () => {
  openObjectEditor({ type: 'marker', latlng: points[0] });
  type('edName', 'Half typed');
  openObjectEditor({ type: 'marker', latlng: points[1], name: 'My Location' });
  expect(element('edName').value).toBe('Half typed');
  click('saveEditDialog');
  // Leaving the dialog opens the next waiting record at once, which is why the panel is still open
  // after Save.
  expect(editingObject()?.name).toBe('My Location');
  expect(isPanelOpen('editDialog')).toBe(true);
  click('closeEditDialog');
  expect(mapObjects().map(({ name }) => name)).toEqual(['Half typed']);
});

test('a saved line can be followed, once navigation is there', () => {
  const line = createMapObject({ type: 'line', name: 'Ridge', latlngs: points });
  openObjectEditor({ ...line });
  // The line is saved and has enough points, but nothing to navigate with is registered yet.
  expect(element('edNavigateRow').hidden).toBe(true);
  click('closeEditDialog');

  const navigate = vi.fn();
  addPageActions({ navigateAlongLine: navigate });
  // Even with navigation there, a line without an id doesn't offer it.
  openObjectEditor({ type: 'line', latlngs: points });
  expect(element('edNavigateRow').hidden).toBe(true);
  click('closeEditDialog');
  openObjectEditor({ ...line });
  click('navigateAlongFromEdit');
  expect(navigate).toHaveBeenCalledExactlyOnceWith(points, 'Ridge');
  expect(isPanelOpen('editDialog')).toBe(false);
});

test('a line that begins in view and leads far out of it leaves the map where it was', async () => {
  document.getElementById('map3d')?.remove();
  const map = await showSmallMap();
  const start = { lat: 46.5, lng: 8 };
  map.jumpTo({ center: start, zoom: 14 });
  // The middle of this line lies at 46.7, far outside the view at this zoom, while its start is in
  // the centre. Moving to the middle would take the start out of sight.
  openObjectEditor({ type: 'bearing', latlng: start, latlngs: [start, { lat: 46.9, lng: 8 }] });
  for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame); // the panel is measured
  click('closeEditDialog');
  // The centre is only meaningful once a borrowed view has been given back and the map stands
  // still.
  await eventually(() => expect([isViewBorrowed(), map.isMoving()]).toEqual([false, false]));
  expect(map.getCenter().lat).toBeCloseTo(46.5, 5);
  removeSmallMap();
});
