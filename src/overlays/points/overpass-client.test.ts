/*
 * Runs `overpassQuery` against a stubbed fetch that plays back prepared answers and records what
 * was asked, then tests the style table directly. The first tests cover the request text, the
 * sorting of elements by marker, the rotation of servers and the busy flag. The later ones feed
 * elements to `toFeatures` and look at kinds, names and geometry.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { overpassQuery } from './overpass-client';
import { type OverpassStyleKey, overpassStyles } from './overpass-styles';
import { getOverpassStore } from './poi-store';

/**
 * South, west, north, east; the elements below lie inside it.
 */
const box = '46.4,8,46.6,8.2';
const peak = { type: 'node', id: 1, lat: 46.5, lon: 8.1, tags: { natural: 'peak', name: 'Piz' } };
/**
 * Needs no tags, because the rule for caves accepts every element.
 */
const cave = { ...peak, id: 2, tags: {} };
/**
 * The shape in which a `make qlkey` statement comes back among the elements.
 */
const marker = (k: string) => ({ type: 'qlkey', id: 1, tags: { k } });

type Answer = number | object | Error;
let asked: string[];
/**
 * Answers are used up in order, one per request: a number becomes a response with that status, an
 * error is thrown as fetch would, and an object is sent as JSON. Each call also empties the record
 * of requests.
 */
function answer(...answers: Answer[]): void {
  asked = [];
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    // Recorded before the answer is chosen, so that failed requests count too.
    asked.push(`${url} ${body}`);
    const next = answers.shift();
    if (next instanceof Error) throw next;
    return typeof next === 'number' ? new Response('busy', { status: next }) : Response.json(next);
  });
}
/**
 * The server names set below are two characters long, so the slice is exactly the name.
 */
const askedServers = () => asked.map((request) => request.slice(0, 2));

beforeEach(() => {
  services.overpassServers = ['s0', 's1', 's2', 's3', 's4', 's5'];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('one request asks for several styles, and each gets what stands behind its marker', async () => {
  // The first cave stands before any marker and is dropped, as is the peak behind `sar`, a style
  // that wasn't asked for. The null is skipped. One peak and one cave remain, hence 2 added.
  answer({ elements: [cave, marker('peaks'), peak, null, marker('sar'), peak, marker('caves'), cave] });
  expect(await overpassQuery(['peaks', 'caves'], box)).toEqual({ ok: true, added: 2, busy: false, cutOff: [] });
  expect([...getOverpassStore('peaks').features.keys()]).toEqual(['node/1']);
  expect([...getOverpassStore('caves').features.keys()]).toEqual(['node/2']);
  const request = decodeURIComponent(asked[0].split('data=')[1]);
  expect(request).toBe(
    `[out:json][timeout:25];make qlkey k="peaks";out;(node["natural"="peak"](${box}););out center 500;` +
      `make qlkey k="caves";out;(node["natural"="cave_entrance"](${box}););out 400;`,
  );

  // The same `node/1` is in the store already, so the request succeeds but adds nothing.
  answer({ elements: [marker('peaks'), peak] });
  expect(await overpassQuery(['peaks'], box)).toMatchObject({ ok: true, added: 0 });
});

test('each request begins with the next server, and goes on to the others when one fails', async () => {
  const timeout = new DOMException('too slow', 'TimeoutError');
  // With the cursor at 0 when the test begins, five requests move it to 5. The sixth then starts
  // at `s5` and wraps round to `s0` and `s1`.
  for (let request = 0; request < 5; request++) {
    answer({ elements: [] });
    await overpassQuery(['peaks'], box);
  }
  answer(400, new TypeError('no network'), { elements: [] });
  expect(await overpassQuery(['peaks'], box, { maxHosts: 3 })).toMatchObject({ ok: true });
  expect(askedServers()).toEqual(['s5', 's0', 's1']);

  // One busy server or time-out among those tried is enough for `busy`, even if the last one fails
  // otherwise. The runtime error arrives with a good status and counts as busy; an answer without
  // `elements` is merely a failure.
  const cases: [Answer[], boolean][] = [
    [[503, 400], true],
    [[timeout, 400], true],
    [[400, new TypeError('no network')], false],
    [[{ elements: [], remark: 'runtime error: Query timed out in "query" at line 1' }, 400], true],
    [[{ message: 'sign in to this network' }, 400], false],
  ];
  for (const [answers, busy] of cases) {
    answer(...answers);
    expect(await overpassQuery(['peaks'], box, { maxHosts: 2 })).toEqual({ ok: false, added: 0, busy });
    // The first failure must not end the search.
    expect(asked).toHaveLength(2);
  }
});

test.each<[OverpassStyleKey, tags: Record<string, string>, kind: string | undefined, name?: string]>([
  ['peaks', { natural: 'peak', ele: '2,345' }, 'peak', 'Peak · 2 m'],
  ['boatlaunches', { leisure: 'slipway' }, 'boat', 'Boat launch'],
  ['boatlaunches', { leisure: 'slipway', amenity: 'parking' }, 'parking', ''],
  ['fishing', { leisure: 'fishing' }, 'fishing', 'Fishing spot'],
  ['watersources', { natural: 'spring', waterway: 'waterfall', name: 'Foss' }, 'waterfall', 'Foss'],
  ['watersources', { natural: 'tree' }, undefined],
  ['passes', { natural: 'saddle', ele: ' 1999.5m' }, 'pass', 'Saddle · 2000 m'],
  ['aviation', { aeroway: 'aerodrome' }, 'airstrip', 'Airport'],
  ['sar', { man_made: 'tower', amenity: 'shelter' }, 'lookout', 'Lookout tower'],
  ['crossings', { waterway: 'weir', ford: 'yes' }, 'dam', 'Weir'],
])('%s makes of %j: %s “%s”', (style, tags, kind, name) => {
  settings.elevUnit = 'm';
  const center = { lat: 46.5, lon: 8 };
  // The same tags without a position: it has to vanish, leaving `way/7` as the only feature.
  const nowhere = { type: 'way', id: 8, tags };
  // Ways have no coordinates of their own here, so the point comes from `center`, turned into
  // longitude and latitude.
  const [feature, ...others] = overpassStyles[style].toFeatures([nowhere, { type: 'way', id: 7, center, tags }]);
  expect(others).toEqual([]);
  if (!kind) expect(feature).toBeUndefined();
  else {
    expect(feature.properties).toMatchObject({ _oid: 'way/7', kind, name });
    expect(feature.geometry).toEqual({ type: 'Point', coordinates: [8, 46.5] });
  }
});

test('a power line has a gap where points are missing', () => {
  const [a, b] = [
    { lat: 1, lon: 2 },
    { lat: 3, lon: 4 },
  ];
  const way = (geometry: object[]) => ({ type: 'way', id: 1, geometry });
  // The second way splits at the empty point into two lines. The third leaves a single point on
  // either side, which makes no line, so three ways give two features.
  const features = overpassStyles.powerlines.toFeatures([way([a, b]), way([a, b, {}, b, a]), way([a, {}, b])]);
  expect(features.map(({ geometry }) => geometry)).toEqual([
    { type: 'LineString', coordinates: [[2, 1], [4, 3]] }, // biome-ignore format: a table
    { type: 'MultiLineString', coordinates: [[[2, 1], [4, 3]], [[4, 3], [2, 1]]] }, // biome-ignore format: a table
  ]);
});
