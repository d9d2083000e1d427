/*
 * Checks how the address of a keyed tile is found, requested, renewed and asked for again, with a
 * fake fetch in place of the providers. The clock is fake too, so that expiries and pauses of many
 * minutes pass at once. Before each test four providers get a key with a slash in it, which shows
 * in the expected addresses whether the key was encoded. Setting these keys also voids the
 * addresses that an earlier test obtained with them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../testing/eventually';
import { type MapView, setCurrentMap } from '../map-view';
import { retryFailedTiles } from '../renderer/failed-tiles';
import { reloadTiles } from '../renderer/renderer-internals';
import { fetchKeyedTile, parseKeyedTileUrl } from './keyed-tiles';
import { setProviderKey } from './provider-keys';
import { busyRetryDelayMs } from './provider-requests';
import { fillTileTemplate, getKeyedTileResolver, tileQuadkey } from './tile-resolvers';

vi.mock('../renderer/renderer-internals', () => ({ reloadTiles: vi.fn() }));

const minute = 60_000;

/** Answers each request by the first rule whose text its address contains, and keeps the addresses. */
function answer(rules: [part: string, answer: () => Response][]): string[] {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    // The addresses carry keys, so requests for metadata and for tiles alike must keep out of the
    // browser's cache.
    expect(options.cache).toBe('no-store');
    asked.push(url);
    // The first match wins, so a narrower text has to stand before a wider one. The rules are read
    // anew at each request, which lets a test change an answer halfway.
    const rule = rules.find(([part]) => url.includes(part));
    if (!rule) throw new Error(`unexpected request ${url}`);
    return rule[1]();
  });
  return asked;
}

const status = (code: number, headers?: HeadersInit) => () => new Response(null, { status: code, headers });
/**
 * A function and not a ready Response, because a body can be read only once and several requests
 * may get this answer.
 */
const tile = () => new Response('tile');
/**
 * The tile address that comes out of this takes the first subdomain, t0, and the language of the
 * stubbed navigator as its culture.
 */
const bingMetadata = () =>
  Response.json({
    authenticationResultCode: 'ValidCredentials',
    resourceSets: [
      { resources: [{ imageUrl: 'https://{subdomain}.bing/{quadkey}?c={culture}', imageUrlSubdomains: ['t0', 't1'] }] },
    ],
  });

beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubGlobal('navigator', { language: 'de-DE' });
  for (const provider of ['bing', 'ion', 'azure', 'mapbox'] as const) await setProviderKey(provider, `${provider}/key`);
});

// The second address fails because a basemap id may hold only letters, digits and underscores; the
// third lacks one of its three numbers.
test.each([
  ['quarl-keyed://osRoad/10/511/340', { base: 'osRoad', z: 10, x: 511, y: 340 }],
  ['quarl-keyed://a-b/1/1/1', null],
  ['quarl-keyed://osRoad/1/1', null],
])('%s is read as %o', (url, parts) => {
  expect(parseKeyedTileUrl(url)).toEqual(parts);
});

// In a replacement string `$&` stands for the matched text, so a key put in as it is could bring
// `{key}` back. The encoded form has no dollar sign left, and both places in the template are
// filled.
test('a template takes the key everywhere, whatever it holds', () => {
  expect(fillTileTemplate('/{z}/{x}/{y}?key={key}&again={key}', 'a$&/b')(3, 2, 1)).toBe(
    '/3/2/1?key=a%24%26%2Fb&again=a%24%26%2Fb',
  );
});

// Each digit is the x bit plus twice the y bit, highest bit first. With x = 3 (011) and y = 5
// (101) that makes 2, 1, 3. Zoom 0 has no bits and so no digits.
test('a quadkey names the tile from the whole world down', () => {
  expect([tileQuadkey(3, 3, 5), tileQuadkey(0, 0, 0)]).toEqual(['213', '']);
});

const ion = (answer: object): [string, () => Response] => [
  '/endpoint?access_token=ion%2Fkey',
  () => Response.json(answer),
];

// For Cesium ion the reply decides the kind of address, not the basemap's id: ionBingHybrid gets
// an Azure Maps address when ion says AZURE_MAPS. The key in such an address is the one from ion's
// reply, not the user's token.
test.each([
  ['mapboxDark', [], 'https://api.mapbox.com/styles/v1/mapbox/dark-v11/tiles/256/3/3/5@2x?access_token=mapbox%2Fkey'],
  ['bingRoad', [['/Metadata/RoadOnDemand?', bingMetadata]], 'https://t0.bing/213?c=de-DE'],
  [
    'ionBingRoad',
    [
      ion({ externalType: 'BING', options: { mapStyle: 'Road', key: 'theirs', url: 'https://ion.bing' } }),
      ['https://ion.bing/REST/v1/Imagery/Metadata/Road?', bingMetadata],
    ],
    'https://t0.bing/213?c=de-DE',
  ],
  [
    'ionGoogleRoadmap',
    [ion({ externalType: 'GOOGLE_2D_MAPS', options: { url: 'https://g/', session: 's', key: 'k' } })],
    'https://g/v1/2dtiles/3/3/5?session=s&key=k',
  ],
  [
    'ionBingHybrid',
    [ion({ externalType: 'AZURE_MAPS', options: { tilesetId: 'road', 'subscription-key': 'k' } })],
    'https://atlas.microsoft.com/map/tile?api-version=2024-04-01&tilesetId=road&zoom=3&x=3&y=5&tileSize=256&subscription-key=k',
  ],
] as [string, [string, () => Response][], string][])('the tiles of %s are found', async (basemap, rules, url) => {
  answer(rules);
  expect((await getKeyedTileResolver(basemap))(3, 3, 5)).toBe(url);
});

// 'constructor' exists on every plain object, so it shows that the lookup doesn't take inherited
// names for basemaps. Ordnance Survey is used for the missing key because the setup gives it none.
test.each([
  ['constructor', [], 'Unknown map constructor'],
  ['osRoad', [], 'No Ordnance Survey key has been entered'],
  ['bingRoad', [['/Metadata/', status(401)]], 'Bing Maps did not accept the key (401)'],
  [
    'ionBingRoad',
    [ion({ type: '3DTILES' })],
    'This Cesium ion asset is served in a form QUARLITH cannot draw (3DTILES)',
  ],
] as [string, [string, () => Response][], string][])('%s without tiles says why', async (basemap, rules, message) => {
  answer(rules);
  await expect(getKeyedTileResolver(basemap)).rejects.toThrow(message);
});

test('an address that Bing handed out is renewed after 50 minutes, and at once when it is refused', async () => {
  const rules: [string, () => Response][] = [
    ['/Metadata/', bingMetadata],
    ['.bing/', tile],
  ];
  const asked = answer(rules);
  const countRenewals = () => asked.filter((url) => url.includes('/Metadata/')).length;
  const url = 'quarl-keyed://bingAerial/3/3/5';
  await fetchKeyedTile(url);
  // After 49 minutes the first address still serves; 2 minutes later, at 51, it is past its 50 and
  // a second one is fetched.
  vi.setSystemTime(Date.now() + 49 * minute);
  await fetchKeyedTile(url);
  expect(countRenewals()).toBe(1);
  vi.setSystemTime(Date.now() + 2 * minute);
  await fetchKeyedTile(url);
  expect(countRenewals()).toBe(2);
  rules[1][1] = status(403);
  // The first 403 drops the address and fetches a third. The second 403 is final, since a tile
  // renews only once, so the count stops at 3.
  await expect(fetchKeyedTile(url)).rejects.toThrow('Bing Maps answered 403');
  expect(countRenewals()).toBe(3);
});

// An address made from a fixed template has no expiry and hence nothing to renew: the same key
// would only be refused again.
test('a provider with a fixed address is not asked twice when it refuses the key', async () => {
  const asked = answer([['mapbox', status(401)]]);
  await expect(fetchKeyedTile('quarl-keyed://mapboxDark/1/1/1')).rejects.toThrow('Mapbox answered 401');
  expect(asked).toHaveLength(1);
});

test('a busy provider is left alone by all its tiles, and the fourth busy answer fails', async () => {
  const asked = answer([['mapbox', status(429)]]);
  const failing = fetchKeyedTile('quarl-keyed://mapboxDark/1/1/1').catch((error) => error);
  await eventually(() => expect(asked).toHaveLength(1));
  const gone = new AbortController();
  // This tile belongs to another basemap but the same provider, so it waits out the same pause.
  // Aborting it ends the wait without a request, which the counts below confirm.
  const waiting = fetchKeyedTile('quarl-keyed://mapboxLight/1/1/1', gone.signal);
  gone.abort();
  await expect(waiting).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }));
  // The pauses are 1, 2 and 4 seconds, so requests go out at 0, 1, 3 and 7 seconds. Just before 7
  // seconds there are three; the fourth busy answer then ends the tile.
  await vi.advanceTimersByTimeAsync(6900);
  expect(asked).toHaveLength(3);
  await vi.advanceTimersByTimeAsync(100);
  expect(await failing).toMatchObject({ status: 429, transient: true });
  expect(asked).toHaveLength(4);
});

// Two minutes are cut to the longest pause of 30 seconds, and the date lies 7 seconds after the
// clock set below. Without a readable header the pause doubles with each attempt: 1000 × 2 for
// attempt 1, 1000 × 4 for attempt 2.
test.each([
  [{ 'Retry-After': '5' }, 0, 5000],
  [{ 'Retry-After': '120' }, 0, 30_000],
  [{ 'Retry-After': 'Thu, 01 Jan 2026 00:00:07 GMT' }, 0, 7000],
  [{ 'Retry-After': 'soon' }, 1, 2000],
  [{}, 2, 4000],
])('a busy answer with %o at attempt %i asks for a pause of %i ms', (headers, attempt, pause) => {
  vi.setSystemTime('2026-01-01T00:00:00Z');
  expect(busyRetryDelayMs(new Response(null, { headers }), attempt)).toBe(pause);
});

// The failed tile is traced back to its source by turning 3/1/2 into {z}/{x}/{y} and looking for a
// raster source with that very template. The geojson source has no tiles and must be passed over.
test('a tile that failed is asked for again when the map retries', async () => {
  answer([['mapbox', status(500)]]);
  vi.stubGlobal('document', { hidden: false });
  const sources = {
    base: { type: 'raster', tiles: ['quarl-keyed://mapboxDark/{z}/{x}/{y}'] },
    other: { type: 'geojson' },
  };
  setCurrentMap({ getStyle: () => ({ sources }), getSource: () => ({}) } as unknown as MapView);
  await fetchKeyedTile('quarl-keyed://mapboxDark/3/1/2').catch(() => {});
  retryFailedTiles();
  expect(reloadTiles).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'base', expect.any(Function));
  expect(vi.mocked(reloadTiles).mock.calls[0][2]({ z: 3, x: 1, y: 2 }, false)).toBe(true);
});
