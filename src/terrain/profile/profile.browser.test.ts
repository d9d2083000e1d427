/*
 * Runs both profile views in a page, from the lookup of heights to the text and shapes on the
 * screen. Requests for elevations are answered by a function of the latitude, and the main line
 * runs due north, so the expected climbs follow from simple sums. The same line is often given to
 * the sheet and to the panel, which sample it differently and word their messages differently.
 * Sampling and the formatting of numbers are also tested by themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { lineLength } from '../../core/geo/great-circle';
import { settings } from '../../core/settings/settings';
import { kvStore } from '../../core/storage/key-value-store';
import { answerRequests } from '../../testing/elevation';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { isPanelOpen } from '../../ui/sheets';
import { closeProfileModal, showMeasureProfile } from './profile-modal';
import { estimateHikingHours, resampleLine } from './profile-path';
import { closeProfileSheet, showElevationProfile } from './profile-sheet';
import { formatDistanceBoth, formatDuration, formatHours } from './profile-texts';

/**
 * Runs of white space become one space, so the layout of the templates doesn't matter to the
 * expected texts.
 */
const textOf = (id: string) => document.getElementById(id)?.textContent?.replace(/\s+/g, ' ').trim();

/** About 11.1 km to the north. */
const line = [
  { lat: 46, lng: 7 },
  { lat: 46.05, lng: 7 },
  { lat: 46.1, lng: 7 },
];

/** Tells the elevation by the latitude. */
const answerWith = (elevationAt: (lat: number) => number | null) =>
  answerRequests((url) => {
    const latitudes = url.searchParams.get('latitude')?.split(',').map(Number);
    // One height for each latitude, in the order asked. A request without latitudes gets
    // undefined.
    return latitudes && { elevation: latitudes.map(elevationAt) };
  });

/** 1000 m at 46°, 200 m higher in the middle of the line, and back down. */
const hill = (lat: number) => 1200 - 4000 * Math.abs(lat - 46.05);

beforeEach(async () => {
  showPageFrame();
  // Tests give the same places different heights, so nothing stored by one may reach the next.
  await kvStore.clear();
  settings.distUnit = 'metric';
  settings.elevUnit = 'm';
});

test('a line is sampled evenly from end to end, also across the date line', () => {
  // The repeated first point makes a segment without a length, which must not lead to a division
  // by zero. Longitudes run on past 180, so the 2° are cut into even steps of 0.5°.
  const samples = resampleLine(
    [
      { lat: 0, lng: 179 },
      { lat: 0, lng: 179 },
      { lat: 0, lng: -179.5 },
      { lat: 0, lng: -179 },
    ],
    5,
  );
  expect(samples.map(({ lng }) => Number(lng.toFixed(6)))).toEqual([179, 179.5, 180, 180.5, 181]);
  expect(lineLength(samples)).toBeCloseTo(222_390, -1);
});

test('the details of a track show how it climbs, and when it was walked', async () => {
  answerWith(hill);
  // Month 5 is June. The date is built in local time, so the expected hours hold in any time zone.
  const startedAt = new Date(2026, 5, 1, 8, 5).getTime();
  await showElevationProfile({ points: line, name: '<b>Ridge</b>', startedAt, endedAt: startedAt + 3_725_000 });
  const text = textOf('profileSheet');
  expect(text).toContain('Details · <b>Ridge</b>');
  expect(text).toContain('Distance11.12 km / 6.91 mi');
  // The middle one of the 97 samples falls on the top of the hill, so the climb is the full 200 m.
  expect(text).toContain('Gain↑ 200 m / 656 ft');
  expect(text).toContain('Loss↓ 200 m / 656 ft');
  expect(text).toContain('Est. time3 h 47 min');
  // 3,725 seconds are 1 h 2 min 5 s; from an hour upwards the seconds aren't shown.
  expect(text).toMatch(/StartJun 1, 8:05 AM *FinishJun 1, 9:07 AM *Total time1h 02m/);
  closeProfileSheet();
  expect(isPanelOpen('profileSheet')).toBe(false);
});

test('where the ground is unknown in the middle, both profiles go straight over the gap', async () => {
  answerWith((lat) => (Math.abs(lat - 46.05) < 0.03 ? null : hill(lat)));
  await showElevationProfile({ points: line, name: 'Gap' });
  // Only the outer 0.02° at each end are known, which is 4000 × 0.02 = 80 m of climb. The last
  // sample before the gap lies a little lower.
  expect(textOf('profileSheet')).toMatch(/Gain↑ 7\d m/);
  await showMeasureProfile(line);
  expect(textOf('profileStats')).toMatch(/Dist: 11.12 km Min: 1000 m Max: 10\d\d m ▲ (7\d|8\d) m ▼ (7\d|8\d) m$/);
});

test('a line whose end is unknown says that it can climb more, tells no time, and shows no level ground there', async () => {
  answerWith((lat) => (lat > 46.05 ? null : 1000 + 4000 * (lat - 46)));
  await showElevationProfile({ points: line, name: 'Half' });
  // 48 of the 97 samples lie beyond the middle, which is 49%. The middle one is still known, at
  // 1200 m.
  expect(textOf('profileSheet')).toMatch(/No elevation for 49% of the line.*Gain↑ 200 m.*Est. time—/);
  const area = document.querySelector('.profile-area')?.getAttribute('d');
  expect(Number(area?.match(/L([\d.]+),148 Z$/)?.[1])).toBeCloseTo(260, -1); // of 520
  await showMeasureProfile(line);
  // Of 100 samples none falls on the middle, so exactly half are unknown here.
  expect(textOf('profileStats')).toMatch(/^No elevation for 50% of the line.*Dist: 11.12 km/);
  const canvas = document.getElementById('profileCanvas') as HTMLCanvasElement;
  canvas.dispatchEvent(new PointerEvent('pointermove', { clientX: canvas.getBoundingClientRect().right - 2 }));
  // The pointer is at the far right, but the mark stops at the last known sample: 49 of 99 steps,
  // about 5.50 km.
  expect(textOf('profileHover')).toMatch(/^Dist: 5\.\d\d km \| Elev: 1\d\d\d m$/);
});

const needsConnection = 'Elevation data needs a connection.Connect and try again.';
// Each case gives the kind of ground, the state of the network, and the texts expected in the
// sheet and in the panel. The sheet has the same words for no answer and no network; the panel
// tells them apart.
test.each([
  [
    'that no service knows',
    { online: true, answers: true },
    'No elevation data covers this area.',
    /^No elevation data/,
  ],
  ['of which no service tells', { online: true, answers: false }, needsConnection, /^Could not load elevation data/],
  ['without a network', { online: false, answers: false }, needsConnection, /^Elevation data unavailable offline/],
])('a line over ground %s says what to do', async (_, { online, answers }, details, measured) => {
  if (answers) answerWith(() => null);
  else answerRequests(() => undefined);
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online);
  await showElevationProfile({ points: line, name: 'Sea' });
  expect(textOf('profileSheet')).toContain(details);
  await showMeasureProfile(line);
  expect(textOf('profileStats')).toMatch(measured);
  expect(document.getElementById('profileCanvas')?.hidden).toBe(true);
});

test('a line without a length has no details', async () => {
  // The same point twice: there are two points, but the length is 0.
  await showElevationProfile({ points: [line[0], line[0]], name: 'Spot' });
  expect(textOf('qStatusBanner')).toBe('Line too short for a profile');
  expect(isPanelOpen('profileSheet')).toBe(false);
});

test('the readout of a measured profile follows the pointer', async () => {
  answerWith(hill);
  await showMeasureProfile(line);
  const canvas = document.getElementById('profileCanvas') as HTMLCanvasElement;
  const { left, right, top } = canvas.getBoundingClientRect();
  const point = (type: string, clientX: number) =>
    canvas.dispatchEvent(new PointerEvent(type, { clientX, clientY: top + 20, bubbles: true }));
  // This is in the margin right of the plot, and the next one is left of it among the labels. Both
  // snap to the nearest end of the line, where the hill is at 1000 m.
  point('pointermove', right - 2);
  expect(textOf('profileHover')).toBe('Dist: 11.12 km | Elev: 1000 m');
  point('pointerdown', left + 2);
  expect(textOf('profileHover')).toBe('Dist: 0 m | Elev: 1000 m');
  point('pointerleave', left);
  expect(textOf('profileHover')).toBe('');
  closeProfileModal();
  // The panel may still be closing when the call returns, so this waits for it.
  await eventually(() => expect(isPanelOpen('profileModal')).toBe(false));
});

test('times and distances are as people say them', () => {
  // 0.004 hours are about 14 seconds, but show as a minute; 0.9999 hours round up to 1 h and not
  // to 60 min.
  expect([0, 0.004, 0.9999, 1.5, 2].map(formatHours)).toEqual(['0 min', '1 min', '1 h', '1 h 30 min', '2 h']);
  expect([3_725_000, 65_000, 5000, -1, Number.NaN].map(formatDuration)).toEqual(['1h 02m', '1m 05s', '5s', null, null]);
  // 4 km and 100 m of climb count as 5 km, which take 1.25 hours at 4 km/h.
  expect(formatHours(estimateHikingHours(4000, 100, 0))).toBe('1 h 15 min');
  // 50 m are about 0.03 miles; below 0.1 mile the imperial value is given in feet.
  expect([2500, 50].map(formatDistanceBoth)).toEqual(['2.50 km / 1.55 mi', '50 m / 164 ft']);
});
