/*
 * Runs the place search on a real page, from the typed text to the rows shown, the places
 * remembered and the marker made from a result. The network is a spy on `fetch`, so the tests
 * choose what the geocoder answers and when. Some type into the field as a user would, others call
 * `searchPlaces` and await it, which tells them when the rows are final. Each starts with empty
 * storage and a new page frame, to which the controls and the key listener are bound again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { editingObject } from '../../objects/editor/edit-dialog';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import * as search from './feature';
import { searchPlaces } from './place-search';
import { readRecentSearches } from './recent-searches';
import '../../app/design/controls.css';
import '../../app/desktop-layout.css';

const recentKey = 'quarlith_recent_searches';
addPageActions(search);

const find = <Found extends HTMLElement>(selector: string) => document.querySelector(selector) as Found;
const field = () => find<HTMLInputElement>('#searchInput');
/**
 * Headings and messages count as rows too, so comparing the whole list also shows that no message
 * stands beside the places.
 */
const rows = '#searchResults :is(h3, .search-message, .ui-row)';
const results = () => [...document.querySelectorAll(rows)].map((row) => row.textContent?.trim());
const names = () => readRecentSearches().map(({ name }) => name);

const place = (display_name: unknown, lat: unknown = '46.5', lon: unknown = '7.9') => ({ display_name, lat, lon });
/**
 * The body of a `Response` can be read only once. A test with more than one request has to make a
 * new one for each, as an implementation of `fetch` does.
 */
const answer = (places: unknown) => new Response(JSON.stringify(places));

beforeEach(() => {
  localStorage.clear();
  // The desktop test sets this on the root element, where it would otherwise last into the next
  // test.
  delete document.documentElement.dataset.shell;
  showPageFrame();
  bindControls(document);
  search.start();
});

function type(text: string): void {
  field().value = text;
  // Setting `value` from a script sends no event, so the one that typing would cause is sent by
  // hand.
  field().dispatchEvent(new Event('input'));
}

// 120.5 can't be a latitude, so the second pair is read the other way round, and the row says so.
test.each([
  ['46.5, 7.9', 'Go to 46.50000, 7.90000 · coordinate'],
  ['120.5, 45.2', 'Go to 45.20000, 120.50000 · coordinate · read as lon,lat'],
  ['32TMS 22000 50000', /^Go to 4\S+, 7\S+ · MGRS$/],
])('%s is a coordinate, with or without a network', (text, row) => {
  const request = vi.spyOn(globalThis, 'fetch');
  search.toggleSearch();
  type(text);
  expect(results()[0]).toEqual(expect.stringMatching(row));
  expect(request).not.toHaveBeenCalled();
});

test('names are text, and places that are not on the earth are left out', async () => {
  // Four of the six are dropped: 95 is beyond the pole, an empty latitude parses to NaN, one entry
  // has no name and one is null itself. The markup has to come out as plain characters.
  const places = [place('<img src=x>'), place('A', '95'), place('B', ''), place(null), null, place('Thun, Bern', '46')];
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(answer(places));
  search.toggleSearch();
  await searchPlaces('markup');
  expect(results()).toEqual(['<img src=x>', 'Thun, Bern']);
});

test.each([
  ['no network', () => Promise.reject(new TypeError('Failed to fetch')), 'Search unavailable offline'],
  ['a page of a hotel', async () => new Response('<html>'), /doesn’t answer/],
  ['no list', async () => answer({ error: 'blocked' }), /doesn’t answer/],
  ['a refusal', async () => new Response('[]', { status: 403 }), /doesn’t answer/],
  ['an empty list', async () => answer([]), 'No results found'],
])('%s is told', async (name, respond, message) => {
  // Only the first case is offline. The others fail, or find nothing, with the network up, and so
  // need another message.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(name !== 'no network');
  vi.spyOn(globalThis, 'fetch').mockImplementation(respond);
  search.toggleSearch();
  await searchPlaces(name);
  expect(results()).toEqual([expect.stringMatching(message)]);
});

test('a late answer replaces nothing, requests keep a second between them, and nothing is asked twice', async () => {
  const asked: [text: string, time: number][] = [];
  const answers = new Map<string, (response: Response) => void>();
  vi.spyOn(globalThis, 'fetch').mockImplementation((url) => {
    const text = new URL(String(url)).searchParams.get('q') ?? '';
    asked.push([text, performance.now()]);
    // The answer is held back until the test releases it by its text, which lets the later search
    // finish before the earlier one.
    return new Promise((resolve) => answers.set(text, resolve));
  });
  search.toggleSearch();
  const first = searchPlaces('first');
  await expect.poll(() => answers.size).toBe(1);
  // Has to wait for the second between requests, and `last` ends it during that wait. It therefore
  // never reaches `fetch`, and only two texts are asked for.
  const skipped = searchPlaces('skipped');
  field().value = 'last';
  const last = searchPlaces('last');
  await expect.poll(() => answers.size).toBe(2);
  search.doSearch(); // Enter, while the same text is looked for
  answers.get('last')?.(answer([place('Last')]));
  // The older search is answered after the newer one, and `Last` must stay.
  answers.get('first')?.(answer([place('First')]));
  await Promise.all([first, skipped, last]);
  expect(results()).toEqual(['Last']);
  // Comes from the answers kept by text, so the list of requests doesn't grow.
  await searchPlaces('last');
  expect(asked.map(([text]) => text)).toEqual(['first', 'last']);
  // The interval is 1000 ms; the 10 below it leave room for inexact timers.
  expect(asked[1][1] - asked[0][1]).toBeGreaterThan(990);
});

test('a chosen place is remembered once, the newest of eight first, also after the stored text was damaged', () => {
  // Text that isn't JSON, JSON that isn't a list, and a list with unusable entries: each counts as
  // nothing remembered, and the next place is stored as usual, with six decimals.
  for (const damaged of ['{', '"text"', '[null, {"name": 5}]']) {
    localStorage.setItem(recentKey, damaged);
    search.gotoResult(46.1234567, 7, 'Hut');
    expect(JSON.parse(localStorage.getItem(recentKey) ?? '')).toEqual([
      { name: 'Hut', lat: 46.123457, lng: 7, t: expect.any(Number) },
    ]);
  }
  // `Hut` is already there and moves to the front instead of appearing twice. That makes nine
  // names, so the oldest, `1`, falls out.
  for (const name of ['1', '2', 'Hut', '3', '4', '5', '6', '7', '8']) search.gotoResult(46, 7, name);
  expect(names()).toEqual(['8', '7', '6', '5', '4', '3', 'Hut', '2']);

  type('x');
  search.toggleSearch();
  type('');
  expect(results()).toEqual(['Recent', '8', '7', '6', '5', '4', '3', 'Hut', '2']);
});

test('a second Enter takes the only place that was found, but none of two', async () => {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => answer([place('Thun'), place('Thun Castle')]));
  const pressEnter = () => field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  search.toggleSearch();
  type('46.5, 7.9');
  pressEnter();
  // The first Enter only shows the row for the coordinate; nothing is remembered until the second
  // one takes it.
  expect(names()).toEqual([]);
  pressEnter();
  expect([names(), find('#searchOverlay').classList.contains('open')]).toEqual([['46.50000, 7.90000'], false]);

  search.toggleSearch();
  type('thun');
  pressEnter();
  await expect.poll(results).toEqual(['Thun', 'Thun Castle']);
  pressEnter();
  expect(names()).toEqual(['46.50000, 7.90000']);
});

test('a result becomes a marker with the first two parts of its name', async () => {
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(answer([place('Hut , Grindelwald, Bern, 3818')]));
  search.toggleSearch();
  await searchPlaces('hut');
  find('.search-result [aria-label="Save as marker"]').click();
  // The marker's name is made of the first two parts with the space before the comma gone, while
  // the recent searches keep the full name.
  await expect.poll(editingObject).toMatchObject({ type: 'marker', name: 'Hut, Grindelwald', color: '#ef4444' });
  expect(find('#searchOverlay').classList).not.toContain('open');
  expect(names()).toEqual(['Hut , Grindelwald, Bern, 3818']);
});

test('on the desktop the field works in the place that the workspace gives it', async () => {
  document.documentElement.dataset.shell = 'desktop';
  // `append` moves the same element, so the listeners bound to it before the test stay with it.
  find('#dskSearchProxy').append(field());
  find('#dskSearchDrop').append(find('#searchResults'));
  find('#dskSearchDrop').style.display = 'block';
  search.toggleSearch();
  // The key presses below go to whatever has the focus, so the field must have it first.
  expect(document.activeElement).toBe(field());
  expect(find('#searchOverlay').classList).not.toContain('open');
  field().value = '46.5, 7.9';
  await userEvent.keyboard('{Enter}');
  expect(results()[0]).toContain('Go to 46.50000');
  await userEvent.keyboard('{Escape}');
  expect([field().value, find('#searchResults').hidden]).toEqual(['', true]);
});
