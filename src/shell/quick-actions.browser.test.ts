/*
 * Checks the readout of the map's centre, copying it, the camera moves and the marker at the
 * user's position. Before each test the page is rebuilt, the timers are replaced, and a partial
 * map whose four main methods are spies becomes the current one. The tests then call the actions
 * directly and read the page, the spies or the editor. Time passes only where a test advances it,
 * so every delay in the code has to be stepped through.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../core/settings/settings';
import { receiveFix } from '../location/position/own-position';
import { makeBounds } from '../map/lat-lng-bounds';
import { updateElevationReadout } from '../map/map-hooks';
import { type MapView, setCurrentMap } from '../map/map-view';
import { closeEditDialog, editingObject } from '../objects/editor/edit-dialog';
import { answerDialog } from '../testing/dialogs';
import { fakeGeolocation, fixAt } from '../testing/geolocation';
import { showPageFrame } from '../testing/page-frame';
import { renderCenterReadout } from './center-readout';
import { centerMapHere, copyCenterCoords, cycleCenter, dropMarkerAtGPS } from './quick-actions';

const text = (id: string) => document.getElementById(id)?.textContent;
const place = { lat: 47.5, lng: 11.25 };
let map: Record<'getCenter' | 'getZoom' | 'setView' | 'flyTo', ReturnType<typeof vi.fn>>;

beforeEach(() => {
  // Comes first, so that the timers which the code sets during a test are the ones
  // `advanceTimersByTime` moves.
  vi.useFakeTimers();
  document.body.innerHTML = `
    <span id="sbCoords">–°, –°</span><div id="sbZoom"><b class="zoom-value">Z4</b></div>
    <div id="drawer" class="open"><input id="mapTitle" /></div><button id="btnDropMarker"></button>`;
  map = { getCenter: vi.fn(() => place), getZoom: vi.fn(() => 11.6), setView: vi.fn(), flyTo: vi.fn() };
  // What else is drawn on it doesn't matter here.
  const drawing = { getSource() {}, getLayer() {}, addSource() {}, addLayer() {}, getLayersOrder: () => [] };
  const still = {
    isMoving: () => false,
    getBearing: () => 0,
    getPitch: () => 0,
    getBounds: () => makeBounds(0, 0, 60, 60),
  };
  const moving = { ...still, on() {}, off() {}, easeTo() {}, jumpTo() {}, getContainer: () => document.body };
  // The spies are spread last so that nothing before them can take their place. The new object
  // shares the same functions, so a later `map.getZoom.mockReturnValue` still reaches the code.
  setCurrentMap({ ...drawing, ...moving, ...map } as unknown as MapView);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the readout follows the map, and looks up the elevation once the map rests', () => {
  const lookUp = vi.fn();
  updateElevationReadout.connect(lookUp);
  renderCenterReadout();
  vi.advanceTimersByTime(400);
  // Changed between two renderings to show that the second one is drawn in full: 47.5 becomes 47°
  // 30.000', and the zoom of 11.6 is rounded to Z12.
  settings.coordFormat = 'ddm';
  renderCenterReadout();
  expect(text('sbCoords')).toBe("47° 30.000' N 11° 15.000' E");
  expect(text('sbZoom')).toBe('Z12');
  // The second rendering starts the wait again. By now 899 ms have passed since the first but only
  // 499 since the second, and the lookup comes at 500, once.
  vi.advanceTimersByTime(499);
  expect(lookUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(lookUp.mock.calls).toEqual([[place]]);
});

test('the centre is copied, by the copy command when the clipboard refuses', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValueOnce();
  await copyCenterCoords();
  expect(write).toHaveBeenCalledWith('47.50000°, 11.25000°');
  expect(text('sbCoords')).toBe('Copied ✓');
  vi.advanceTimersByTime(900);
  expect(text('sbCoords')).toBe('47.50000°, 11.25000°');

  write.mockRejectedValue(new Error('refused'));
  const command = vi.spyOn(document, 'execCommand').mockImplementation(() => {
    // Checked inside the command, because the text area is there only while copying; the end of
    // the test finds none left.
    expect((document.activeElement as HTMLTextAreaElement).value).toBe('47.50000°, 11.25000°');
    return true;
  });
  await copyCenterCoords();
  expect(text('sbCoords')).toBe('Copied ✓');
  command.mockReturnValue(false);
  await copyCenterCoords();
  expect(text('sbCoords')).toBe('Copy failed');
  expect(document.querySelector('textarea')).toBeNull();
});

test('presses soon after each other go through three zooms around the own position', () => {
  cycleCenter();
  expect(map.flyTo).toHaveBeenLastCalledWith({ center: [-98.5795, 39.8283], zoom: 4 });
  receiveFix(fixAt(place.lat, place.lng), 'watch');
  const press = () => {
    cycleCenter();
    return map.flyTo.mock.lastCall?.[0].zoom;
  };
  expect([press(), press(), press(), press()]).toEqual([14, 17, 11, 14]);
  // Four presses leave the step at the second zoom, so the next would give 17. After 4 seconds
  // without a press the cycle starts over at 14.
  vi.advanceTimersByTime(4000);
  expect(press()).toBe(14);
});

test('centring keeps a closer zoom and ignores what is no place', () => {
  centerMapHere(10, 20);
  // The first call raises 11.6 to 15; from here on the map is closer than that and keeps its 16.
  // The latitudes 91 and NaN both fail the range check, so two calls remain.
  map.getZoom.mockReturnValue(16);
  centerMapHere(10, 20);
  centerMapHere(91, 20);
  centerMapHere(Number.NaN, 20);
  expect(map.setView.mock.calls).toEqual([
    [{ lat: 10, lng: 20 }, 15],
    [{ lat: 10, lng: 20 }, 16],
  ]);
});

test('a marker is placed at the position found, and a failure to find one is explained', async () => {
  showPageFrame();
  const device = fakeGeolocation();
  const button = document.getElementById('btnDropMarker');
  // Not awaited yet: the promise stays open until the device answers, and the button is marked
  // only in between.
  const placed = dropMarkerAtGPS();
  await vi.advanceTimersByTimeAsync(10);
  expect(button?.classList).toContain('active');
  // The fix is 120,000 ms old, which the banner gives as 2 min.
  device.answer(fixAt(place.lat, place.lng, { timestamp: Date.now() - 120_000 }));
  await placed;
  expect(editingObject()).toEqual({ type: 'marker', latlng: place, color: '#f97316', name: 'My Location' });
  expect(map.setView).toHaveBeenCalledWith(place, 15);
  expect(text('qStatusBanner')).toContain('Marker placed from a position recorded 2 min ago');

  // Closed so that the null at the end shows that the refused attempt opened no editor.
  closeEditDialog();
  const refused = dropMarkerAtGPS();
  await vi.advanceTimersByTimeAsync(10);
  device.refuse();
  await refused;
  expect(await answerDialog('Close')).toContain('Location blocked');
  expect(button?.classList).not.toContain('active');
  expect(editingObject()).toBeNull();
});
