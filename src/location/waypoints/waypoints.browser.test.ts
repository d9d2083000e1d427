/*
 * Drives averaging, photo markers and shared positions through the page's own dialogs and object
 * editor, while geolocation, the click that opens the file picker and the share sheet are
 * replaced. Results are read from the document, from the object being edited or from the text that
 * was produced. Dialogs, watches and image decoding finish at their own pace, so such checks are
 * repeated until they hold. Fixes and errors are sent only after a watch is registered, since
 * before that nothing would receive them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { editingObject } from '../../objects/editor/edit-dialog';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { fakeGeolocation, fixAt } from '../../testing/geolocation';
import { showPageFrame } from '../../testing/page-frame';
import { gps } from '../position/gps-state';
import { receiveFix } from '../position/own-position';
import { averageSamples, startAverageWaypoint } from './average-waypoint';
import { downscalePhoto, startPhotoWaypoint } from './photo-waypoint';
import { fieldLocationText, shareFieldLocation } from './share-location';

/**
 * Gives undefined for a missing element, so a dialog that isn't there fails the comparison instead
 * of throwing.
 */
const text = (id: string) => document.getElementById(id)?.textContent?.trim();

beforeEach(showPageFrame);

test('the mean of several positions is better than each', () => {
  const at = (lat: number, lng: number, accuracy: number | null) => ({ lat, lng, accuracy });
  expect(averageSamples([at(46, 8, 4), at(48, 10, 6)])).toEqual({ lat: 47, lng: 9, accuracy: 5 / Math.SQRT2 });
  // The unknown accuracy enters the mean as 0: (0 + 6) / 2 is 3, then divided by √2.
  expect(averageSamples([at(46, 8, null), at(46, 8, 6)]).accuracy).toBeCloseTo(3 / Math.SQRT2);
  expect(averageSamples([at(46, 8, null)]).accuracy).toBeNull();
  expect(averageSamples([at(0, 179.9, 5), at(0, -179.7, 5)]).lng).toBeCloseTo(-179.9);
});

test('averaging counts usable positions since it began, and ends in the dialog for a new marker', async () => {
  // Time moves by command here, which lets each fix be given a time later than the one before.
  vi.useFakeTimers();
  const location = fakeGeolocation();
  void startAverageWaypoint();
  await eventually(() => expect(location.watches.size).toBe(1));
  expect([text('_avgCount'), text('_avgAcc'), text('_avgPos')]).toEqual(['0', '–', 'Acquiring GPS…']);
  expect(document.getElementById('_avgSave')).toHaveProperty('disabled', true);

  // A minute older than the start of the watch, so it must not count.
  location.report(fixAt(10, 10, { timestamp: Date.now() - 60_000 }));
  // The position 0, 0 is refused as invalid. The other two remain, which makes the count 2.
  for (const [lat, lng] of [
    [0, 0],
    [46, 8],
    [46.00002, 8],
  ]) {
    vi.advanceTimersByTime(1000);
    location.report(fixAt(lat, lng));
  }
  // The latitude is the mean of 46 and 46.00002, and 7.1 m is what two accuracies of 10 m give: 10
  // / √2.
  expect([text('_avgCount'), text('_avgAcc'), text('_avgPos')]).toEqual(['2', '7.1 m', '46.000010, 8.000000']);

  await answerDialog('Save waypoint');
  await eventually(() => expect(editingObject()).not.toBeNull());
  expect(editingObject()).toMatchObject({
    type: 'marker',
    latlng: { lat: expect.closeTo(46.00001, 6), lng: 8 },
    name: expect.stringMatching(/^Survey WP \d/),
    desc: 'Averaged from 2 GPS fixes · est. ±7.1 m',
  });
  // Saving has to end the watch too, or the receiver would go on working behind the editor.
  expect(location.watches.size).toBe(0);
});

test('a refused location closes the dialog, and the sheet says why', async () => {
  const location = fakeGeolocation();
  void startAverageWaypoint();
  await eventually(() => expect(location.watches.size).toBe(1));
  // Code 1 is PERMISSION_DENIED in the Geolocation standard, one of the errors that end the
  // averaging.
  location.fail({ code: 1, message: 'User denied Geolocation' });
  expect(await answerDialog('Close')).toContain('Location blocked');
  expect(document.querySelector('#averageBackdrop.open')).toBeNull();
  expect(location.watches.size).toBe(0);
});

test('cancelled before the watch begins, averaging leaves none', async () => {
  const location = fakeGeolocation();
  void startAverageWaypoint();
  await answerDialog('Cancel');
  // Leaves time for a late watch to begin and be stopped. Checked at once, the count would be 0
  // even if a watch came afterwards and stayed.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(location.watches.size).toBe(0);
});

/**
 * Nothing is drawn, so each pixel is transparent and the white ground of the JPEG is put to the
 * test.
 */
function picture(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d'); // transparent
  return canvas.convertToBlob({ type: 'image/png' });
}

// The rows cover shrinking by 0.4, a small picture that isn't enlarged, and a thin one: 5000 to
// 1600 scales a height of 1 to 0.32, which rounds to 0 and is raised to 1.
test.each([
  [4000, 3000, 1600, 1200],
  [1200, 800, 1200, 800],
  [5000, 1, 1600, 1],
])('a photo of %i × %i becomes a JPEG of %i × %i on white', async (width, height, newWidth, newHeight) => {
  const photo = await downscalePhoto(await picture(width, height));
  expect(photo).toMatch(/^data:image\/jpeg;base64,/);
  const small = await createImageBitmap(await (await fetch(photo)).blob());
  expect([small.width, small.height]).toEqual([newWidth, newHeight]);
  const canvas = new OffscreenCanvas(1, 1).getContext('2d');
  canvas?.drawImage(small, 0, 0);
  // Red alone tells white from black. The margin below 255 allows for the loss in JPEG.
  expect(canvas?.getImageData(0, 0, 1, 1).data[0]).toBeGreaterThan(250);
});

/** Chooses the file in the picker that the page opens. */
async function choosePhoto(file: File, point?: { lat: number; lng: number }): Promise<void> {
  // No real picker opens, and the spy records the input on which click was called, which
  // startPhotoWaypoint doesn't return.
  const opening = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  startPhotoWaypoint(point);
  const [input] = opening.mock.contexts as HTMLInputElement[];
  // An input accepts only a FileList, and DataTransfer is the way to build one.
  const files = new DataTransfer();
  files.items.add(file);
  input.files = files.files;
  input.dispatchEvent(new Event('change'));
}

test('a photo waypoint carries its photo at the given point, and other files are refused', async () => {
  // Text can't be decoded as a picture, so downscalePhoto keeps it as a text/plain data URL, which
  // addPhotoMarker then refuses.
  await choosePhoto(new File(['no picture'], 'notes.txt', { type: 'text/plain' }), { lat: 46, lng: 8 });
  await eventually(() =>
    expect(document.getElementById('qStatusBanner')?.textContent).toBe(
      'That file is not an image this app can display.',
    ),
  );
  expect(editingObject()).toBeNull();
  await choosePhoto(new File([await picture(10, 10)], 'a.png', { type: 'image/png' }), { lat: 46, lng: 8 });
  await eventually(() =>
    expect(editingObject()).toMatchObject({
      latlng: { lat: 46, lng: 8 },
      pinIcon: 'photo_pin',
      photo: expect.stringMatching(/^data:image/),
    }),
  );
});

test('a shared position is readable in every format, with the way to it', () => {
  // A function, because the text is made again once the own position is known.
  const lines = () => fieldLocationText({ lat: 46.5, lng: 8.25 }, 'Hut').split('\n');
  expect(lines()).toEqual([
    'Hut',
    'DD: 46.50000°, 8.25000°',
    `DMS: 46°30'0.0" N 8°15'0.0" E`,
    'UTM: 32T 442451E 5149877N',
    'MGRS: 32TMS 42451 49877',
    'Map: https://www.openstreetmap.org/?mlat=46.500000&mlon=8.250000#map=16/46.500000/8.250000',
  ]);
  // A quarter of a degree west of the hut. The line with the way goes in before the map link and
  // takes its index, 5.
  gps.ownPosition = { _lat: 46.5, _lng: 8, getLatLng: () => ({ lat: 46.5, lng: 8 }) };
  expect(lines()[5]).toBe('From me: 11.89 mi · 90° true');
});

test('an old position is shared with its time', async () => {
  const share = vi.fn(async ({ text = '' }: ShareData) => void text);
  Object.assign(navigator, { share });
  const shareLast = async () => {
    await shareFieldLocation();
    return share.mock.lastCall?.[0].text?.split('\n').at(-1);
  };
  // Only Date is replaced, so waiting on real timers still works.
  vi.useFakeTimers({ now: new Date(2026, 6, 5, 14, 5), toFake: ['Date'] });
  gps.gpsMode = 'locked';
  receiveFix(fixAt(46.5, 8), 'watch');
  expect(await shareLast()).toMatch(/^Map: /);
  // Almost two hours pass without a new fix, and a line with the time of the last one now ends the
  // text.
  vi.setSystemTime(new Date(2026, 6, 5, 16, 0));
  expect(await shareLast()).toMatch(/^Position from .*2:05/);
});

test('the question about the permission comes in front of the averaging', async () => {
  localStorage.clear();
  void startAverageWaypoint();
  await eventually(() => expect(document.querySelectorAll('.q-dlg-backdrop.open')).toHaveLength(2));
  // In document order the averaging dialog comes first, so the question was added after it.
  const [under] = document.querySelectorAll('.q-dlg-backdrop.open');
  expect(under.id).toBe('averageBackdrop');
});
