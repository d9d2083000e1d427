/*
 * Exercises the team's markers on a small real map in a browser. Reports go in through
 * handlePeerPosition, as they would from the session, and the checks read what showPeersOnMap has
 * put on the page. Drawing is throttled and waits for a frame, so a check that follows a report
 * polls; what a map event does is partly read at once. The tests at the end call plain functions
 * and need nothing from the map.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { MapView } from '../../map/map-view';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { freezeSilentPeers, handlePeerLeft, handlePeerPosition, removeAllPeers } from '../session/peers';
import { lastSeenText } from './last-seen';
import { mixColor, parseHexColor, relativeHeading } from './peer-ball';
import { peerMarkerScale, showPeersOnMap } from './peer-markers';

let map: MapView;
// The map comes first: showPeersOnMap hooks its zoom and rotate listeners to whatever map is
// current when it runs, and skips them when there is none.
beforeEach(async () => {
  map = await showSmallMap();
  showPeersOnMap();
});
afterEach(removeSmallMap);

/**
 * The place is the centre of the map unless `position` says otherwise, so the ball is in sight. No
 * heading is given by default, hence no tick.
 */
const report = (key: string, position: object) =>
  handlePeerPosition({ ...map.getCenter(), ts: Date.now(), name: 'Ana', color: '#f0a', ...position }, key);
const markers = () => [...document.querySelectorAll<HTMLElement>('.peer-marker')];
/**
 * The path starts at the forward end of the tick. Since y grows downwards, `12 - y` is the way up:
 * for 90° the path starts at 21 12, and atan2(9, 0) gives 90 again.
 */
function tickAngle(): number {
  const { x, y } = (markers()[0].querySelector('.peer-tick') as SVGPathElement).getPointAtLength(0);
  return Math.round((Math.atan2(x - 12, 12 - y) * 180) / Math.PI);
}

test('a teammate is on the map with name and heading, also on a turned map, and leaves it', async () => {
  report('p1', { name: '<b>Ana & Co</b>', heading: 90 });
  await expect.poll(() => markers()[0]?.textContent?.trim()).toBe('<b>Ana & Co</b>');
  expect(markers()[0].title).toBe('<b>Ana & Co</b> · Member');
  expect(markers()[0].querySelector('#ql-ball-ff00aa')).not.toBeNull();
  expect(tickAngle()).toBe(90);
  map.setBearing(30);
  // 90 − 30, drawn by the rotate listener without a new report.
  await expect.poll(tickAngle).toBe(60);
  report('p1', {});
  await expect.poll(() => markers()[0].querySelector('.peer-tick')).toBeNull();
  removeAllPeers();
  await expect.poll(markers).toHaveLength(0);
});

test('a teammate grows as the map zooms in', async () => {
  report('p1', {});
  await expect.poll(markers).toHaveLength(1);
  // jumpTo fires its zoom event before it returns, so the width can be read at once.
  const sizeAt = (zoom: number): number => {
    map.jumpTo({ zoom });
    return (markers()[0].querySelector('.peer-ball') as SVGElement).getBoundingClientRect().width;
  };
  expect(sizeAt(7)).toBeCloseTo(24 * 0.8);
  expect(sizeAt(12)).toBeCloseTo(24);
});

test('someone silent is grey, with the time', async () => {
  report('p1', {});
  // While the argument is worked out the spy still passes on the real time, so the clock then
  // stands 46 s later.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 46_000);
  freezeSilentPeers();
  await expect.poll(() => document.querySelector('.peer-frozen')).not.toBeNull();
  // The `s` flag lets the dot match line breaks in the markup between name and time.
  expect(markers()[0].textContent).toMatch(/Ana.*last seen \d\d:\d\d/s);
  expect(markers()[0].title).toMatch(/^Ana · Member · last seen/);
});

test('who has left a room is grey at once', async () => {
  report('p1', {});
  handlePeerLeft('p1');
  await expect.poll(() => document.querySelector('.peer-frozen')).not.toBeNull();
});

test('whoever is out of sight leaves the page, and is there again as soon as the map shows their place or name', async () => {
  report('p1', { name: 'Somebody with a long name' });
  await expect.poll(markers).toHaveLength(1);
  const { lat, lng } = map.getCenter();
  // Pixels are those of the present view, whose middle is 150, 100, so successive moves add up.
  const moveBy = (x: number) => map.jumpTo({ center: map.unproject([150 + x, 100]) });
  moveBy(150 + 60); // the ball is beyond the edge, and the end of the name isn't
  expect(markers()).toHaveLength(1);
  moveBy(300);
  await expect.poll(markers).toHaveLength(0);
  // One whole turn of the earth further on is the same place, and the marker must be back without
  // a poll.
  map.jumpTo({ center: [lng + 360, lat] });
  const { x, y, width, height } = markers()[0].getBoundingClientRect();
  expect([x + width / 2, y + height / 2]).toEqual([150, 100]);
});

test('a press on a teammate tells who it is, and the map below hears nothing', async () => {
  const onClick = vi.fn();
  map.on('click', onClick);
  report('p1', { role: 'Medic' });
  await expect.poll(markers).toHaveLength(1);
  await userEvent.click(markers()[0]);
  await expect.poll(() => document.querySelector('.peer-card')?.textContent).toBe('Ana · Medic');
  expect(onClick).not.toHaveBeenCalled();
});

// Zoom is held between 4 and 10: 3 counts as 4, 7 gives 0.6 + 3 / 15, and 12 counts as 10.
test.each([
  [3, 0.6],
  [7, 0.8],
  [12, 1],
  [Number.NaN, 1],
])('at zoom %d a marker has %d of its size', (zoom, size) => {
  expect(peerMarkerScale(zoom)).toBeCloseTo(size);
});

test('colours and headings come as they may', () => {
  // Four digits are doubled to ff00aa88, of which the last two are ignored; `red` becomes rreedd,
  // which is no hex number.
  expect(parseHexColor('#f0a8')).toEqual([255, 0, 170]);
  expect(parseHexColor('red')).toEqual([0, 255, 255]);
  expect(mixColor([0, 100, 255], [255, 255, 255], 0.5)).toBe('#80b2ff');
  expect([relativeHeading(10, 30), relativeHeading(90, Number.NaN), relativeHeading(undefined, 5)]).toEqual([
    340, 90, 0,
  ]);
});

test('the time tells the day when it was another', () => {
  const now = new Date(2026, 4, 12, 18).getTime();
  expect(lastSeenText(new Date(2026, 4, 12, 9, 5).getTime(), now)).toBe('last seen 09:05');
  // Months count from 0, so 4 is May. Either order of day and month will do.
  expect(lastSeenText(new Date(2026, 4, 11, 9, 5).getTime(), now)).toMatch(/^last seen (May 11|11 May) 09:05$/);
  expect(lastSeenText(undefined, now)).toBe('');
});
