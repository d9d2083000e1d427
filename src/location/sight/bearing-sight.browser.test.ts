/*
 * Drives the bearing sight and the heading line in a real page: each test fakes compass events and
 * a position in Alaska, then reads the sheet, the toast or the object in the editor. A sighting
 * goes from `turn` into the smoothed direction, through the length dialog, and ends as the object
 * being edited. The sheet is redrawn in animation frames and dialogs open later, so most results
 * are awaited with `eventually`. The two ways to draw a line are left pending while the test
 * answers their dialog, and awaited only afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getMagneticDeclination } from '../../core/geo/declination';
import { settings } from '../../core/settings/settings';
import { setCurrentMap } from '../../map/map-view';
import { closeEditDialog, editingObject } from '../../objects/editor/edit-dialog';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { isPanelOpen } from '../../ui/sheets';
import { gps, noteShownFix } from '../position/gps-state';
import { bhShoot, bhToggleUnit, closeBearingTool, openBearingTool, renderBearingHud } from './bearing-sight';
import { startBearingFromHeading } from './heading-line';

beforeEach(() => {
  showPageFrame();
  // Without a map there is no centre to fall back on, so a sighting can only start from the
  // position set below.
  setCurrentMap(null);
  // Chromium asks for a permission that tests can't give.
  vi.stubGlobal('DeviceOrientationEvent', undefined);
  settings.distUnit = 'metric';
  const place = { lat: 60, lng: -150 }; // Alaska, where magnetic north is far to the east
  gps.ownPosition = { _lat: place.lat, _lng: place.lng, getLatLng: () => place };
});
afterEach(() => {
  closeBearingTool();
  document.body.replaceChildren();
});

const text = (id: string) => document.getElementById(id)?.textContent;
const toast = () => text('qStatusBanner');

/** The angle from true north; compasses count from magnetic north. */
function turn(angle: number, isAbsolute = true, times = 1): void {
  // Alpha grows counter-clockwise while azimuths grow clockwise, so `turn(270)` ends as a true
  // azimuth of 90. The declination added here cancels the one that the sight adds to the compass
  // heading.
  const alpha = angle + getMagneticDeclination(60, -150);
  // The first reading is taken whole, but each later one moves the direction by only 0.18 of the
  // difference. After 50 readings about 0.82^50 of the old direction is left, far less than a
  // degree.
  for (let i = 0; i < times; i++) {
    const event = new Event(isAbsolute ? 'deviceorientationabsolute' : 'deviceorientation');
    window.dispatchEvent(Object.assign(event, { alpha, beta: 0, gamma: 0, absolute: isAbsolute }));
  }
}

const acquiring = ['---', 'Acquiring compass — move the device in a figure-8'];

test('the sight shows nothing without north, steadies its readings over it, and shows both norths', async () => {
  openBearingTool();
  // Readings that aren't absolute have no known north, so even 50 of them must leave the sight
  // without an azimuth.
  turn(90, false, 50);
  renderBearingHud();
  expect([text('bhPrimary'), text('bhSub')]).toEqual(acquiring);
  await bhShoot();
  expect(toast()).toContain('Acquiring compass');

  // Readings on both sides of north: a plain average of 359 and 1 would point south, at 180. The
  // smoothed sine and cosine stay near 0.
  for (let i = 0; i < 40; i++) turn(i % 2 ? 1 : 359);
  turn(90, false, 50);
  bhToggleUnit();
  // One call writes the unit and then the other fields, so once TRUE shows, the values below are
  // from the same drawing.
  await eventually(() => expect(text('bhUnit')).toBe('TRUE'));
  expect(['000', '001', '359']).toContain(text('bhPrimary'));
  expect(text('bhCardinal')).toBe('N');
  turn(270, true, 60);
  await eventually(() => expect([text('bhPrimary'), text('bhMils')]).toEqual(['090', '1600 mil']));
  bhToggleUnit();
  const declination = Number.parseFloat(text('bhDecl') ?? '');
  expect(declination).toBeGreaterThan(10);
  await eventually(() => expect(Number(text('bhPrimary'))).toBe(Math.round(90 - declination)));
});

test('a compass that could not be asked for in time is asked for by the next press', async () => {
  // The first request fails and every later one is granted.
  const ask = vi.fn().mockRejectedValueOnce(new DOMException('not in a press', 'NotAllowedError'));
  vi.stubGlobal('DeviceOrientationEvent', { requestPermission: ask.mockResolvedValue('granted') });
  openBearingTool();
  // The click listener is added only after the refusal has arrived, so the press is repeated until
  // it counts. It works once, so further clicks don't ask a third time.
  await eventually(() => {
    document.getElementById('bhUnit')?.click();
    expect(ask).toHaveBeenCalledTimes(2);
  });
  // Readings sent before the permission is answered reach nobody, so they are sent anew with each
  // try.
  await eventually(() => {
    turn(270);
    renderBearingHud();
    expect([text('bhCardinal'), text('bhSub')]).not.toEqual(acquiring);
    expect(text('bhSub')).toBe('');
  });
});

test('a sighting outlives a length that can’t be read, and becomes a bearing line', async () => {
  openBearingTool();
  turn(270);
  // The azimuth is read before the first wait inside `bhShoot`, so the later turn to north must
  // leave the bearing at 90.0.
  const shot = bhShoot();
  await eventually(() => {
    const field = document.querySelector<HTMLInputElement>('#qDlgInput');
    if (field) field.value = '1,000';
    expect(field).not.toBeNull();
  });
  await answerDialog('Create line');
  await eventually(() => expect(toast()).toContain('Enter a distance like'));
  expect(isPanelOpen('bearingHud')).toBe(true);
  turn(0, true, 50); // lowered meanwhile
  await eventually(() => {
    const field = document.querySelector<HTMLInputElement>('.q-dlg-backdrop.open #qDlgInput');
    if (field) field.value = '2 km';
    expect(field).not.toBeNull();
  });
  await answerDialog('Create line');
  await shot;
  expect(isPanelOpen('bearingHud')).toBe(false);
  expect(editingObject()).toMatchObject({ type: 'bearing', bearing: '90.0', length: 2000, color: '#facc15' });
  expect(editingObject()?.desc).toMatch(/^Sighted with the bearing tool from GPS\.\nMagnetic: .*\nTrue: 90\.0°/);
  closeEditDialog();
});

test('a heading line needs a position and a heading, and says so', async () => {
  await startBearingFromHeading();
  expect(toast()).toBe('Enable GPS and wait for a compass heading');
  // Rounds to 360, which the name must show as 0° while the bearing keeps 359.7.
  gps.heading = 359.7;
  const line = startBearingFromHeading();
  await answerDialog('Create line', 'How long should the heading line be?');
  await line;
  expect(editingObject()).toMatchObject({ name: 'Heading line 0°', bearing: '359.7', length: 1000 });
  expect(editingObject()?.desc).not.toContain('Position from');
  closeEditDialog();
});

test('a line from where the user was 40 minutes ago says so, now and in its notes', async () => {
  gps.heading = 90;
  noteShownFix(40 * 60_000);
  openBearingTool();
  turn(270);
  // The sight closes itself after its line; the second way needs only `gps.heading`.
  for (const draw of [bhShoot, startBearingFromHeading]) {
    const line = draw();
    await answerDialog('Create line');
    await line;
    expect(editingObject()?.desc).toMatch(/\nPosition from .+$/);
    expect(toast()).toContain('Bearing line placed from a position recorded 40 min ago');
    closeEditDialog();
  }
});
