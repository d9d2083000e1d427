/*
 * Checks where an elevation comes from: kept answers, saved tiles, web services in turn, and last
 * the tiles of a service. Requests are answered by a function of each test, and the ground is a
 * formula of the longitude, so the right height follows from the coordinates. Both stores are
 * emptied before each test. The later tests cover what is kept, how gaps are filled and what the
 * readout shows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { archiveStore } from '../../archives/offline-stores';
import { settings } from '../../core/settings/settings';
import { kvStore } from '../../core/storage/key-value-store';
import {
  answerRequests,
  drawElevationTile,
  elevationTileOf,
  type Ground,
  saveElevation,
} from '../../testing/elevation';
import { eventually } from '../../testing/eventually';
import { persistElevations } from './elevation-cache';
import { fillElevationGaps, lookupElevations } from './elevation-lookup';
import { updateElevationReadout } from './elevation-readout';
import { forgetTerrainTiles, quarlTerrainEngine } from './local-terrain-engine';

/**
 * The same key as in `elevation-cache`, which doesn't export it; the two have to change together.
 */
const storeKey = 'quarlith_elev_cache_v2';
/**
 * 1000 m for each degree of longitude: 7.2 gives 7200 m.
 */
const slope: Ground = (_, lng) => 1000 * lng;
const valley = { minLat: 46, minLon: 7, maxLat: 46.4, maxLon: 7.4 };

const setOnline = (online: boolean) => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online);

beforeEach(async () => {
  await kvStore.clear();
  await archiveStore.clear();
  vi.spyOn(console, 'info').mockReturnValue();
});

test('saved elevation answers without a network, and its answers are kept', async () => {
  const requested = answerRequests(() => undefined);
  setOnline(false);
  const { id } = await saveElevation(slope, valley);
  const [inside, outside] = await lookupElevations([
    [46.2, 7.2],
    [10, 10],
  ]);
  // A precision of -1 allows a difference of less than 5 m.
  expect(inside).toBeCloseTo(7200, -1);
  expect(outside).toBeNull();
  expect(quarlTerrainEngine()).toMatchObject({ archiveId: id, zoom: 10, tileSize: 64, stalled: false });
  // Only the found height is kept. The null for the point outside is not, so a later lookup can
  // still find it.
  expect(await kvStore.getItem(storeKey)).toEqual({ '46.2,7.2': inside });

  await archiveStore.clear();
  const before = requested.length;
  // With the archive gone, only a kept answer can serve. One turn around the globe further has to
  // lead to the same key, '46.2,7.2'.
  expect(await lookupElevations([[46.2, 7.2 + 360]])).toEqual([inside]);
  expect(requested.length).toBe(before);
});

test('each service fills what the ones before it have left, and the tiles the rest', async () => {
  const requested = answerRequests((url) => {
    const tile = elevationTileOf(url);
    if (tile) return drawElevationTile(() => 40, tile);
    // The text '20' doesn't count as a height, so only the first point is answered here.
    if (url.hostname === 'api.open-meteo.com') return { elevation: [10, '20'] };
    if (url.hostname === 'api.opentopodata.org')
      return { results: [{ elevation: 9 }, { elevation: 11 }, null, { elevation: 30 }] };
  });
  const points = [1, 2, 3, 4].map((lat) => [lat, 5] as const);
  expect(await lookupElevations(points)).toEqual([10, 11, 40, 30]);
  expect(requested.map(({ hostname }) => hostname.split('.')[1])).toEqual([
    'open-meteo',
    'opentopodata',
    'open-elevation',
    'mapterhorn',
  ]);
});

test('the tiles of the service make no stairs of a slope, also where two of them meet', async () => {
  answerRequests((url) => {
    const tile = elevationTileOf(url);
    return tile ? drawElevationTile((_, lng) => 100_000 * (lng - 7), tile, 256) : undefined;
  });
  // The first border east of longitude 7 between 2048 tile columns: 187 / 360 * 2048 is about
  // 1063.8, rounded up 1064, which lies at 7.03125. The path has one point just before it and two
  // after it.
  const edge = (Math.ceil((187 / 360) * 2048) / 2048) * 360 - 180;
  const path = [edge - 0.0002, edge + 0.0001, edge + 0.0301].map((lng) => [46.2, lng] as const);
  const elevations = await lookupElevations(path);
  // Within half a metre. A pixel is about 69 m of height wide on this slope, so taking the nearest
  // one would miss by far more.
  expect(elevations).toEqual(path.map(([, lng]) => expect.closeTo(100_000 * (lng - 7), 0)));
});

test('saved elevation that keeps a profile waiting is passed over, but never without a network', async () => {
  answerRequests(() => ({ elevation: [5] }));
  vi.spyOn(console, 'warn').mockReturnValue();
  await saveElevation(slope, valley);
  await lookupElevations([[46.1, 7.1]]);
  // Without `ImageDecoder`, decoding goes through `createImageBitmap`, which the test can hold
  // back.
  vi.stubGlobal('ImageDecoder', undefined); // as in some browsers
  const { createImageBitmap: decode } = globalThis;
  let goOn = (): void => {};
  const busy = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  vi.stubGlobal('createImageBitmap', (picture: Blob, options: ImageBitmapOptions) =>
    busy.then(() => decode(picture, options)),
  );
  // The first lookup has already decoded tiles; these would answer at once and nothing would wait.
  forgetTerrainTiles();
  expect(await lookupElevations([[46.2, 7.2]])).toEqual([5]);
  expect(quarlTerrainEngine().stalled).toBe(true);
  goOn();
  // Decoding works again, yet the stalled archive is still passed over as long as there is a
  // network.
  expect(await lookupElevations([[46.3, 7.3]])).toEqual([5]);
  setOnline(false);
  expect((await lookupElevations([[46.3, 7.1]]))[0]).toBeCloseTo(7100, -1);
});

test('an ended lookup keeps quiet, and gives what it has', async () => {
  const end = new AbortController();
  answerRequests((url) => {
    end.abort();
    return url.hostname === 'api.open-meteo.com' ? { elevation: [10] } : undefined;
  });
  const points = [
    [1, 1],
    [2, 2],
  ] as const;
  // `abort` runs while this request is answered, but this lookup has no signal and finishes. The
  // next one starts with an ended signal: it gives the kept 10, and null for the point it would
  // have to ask for.
  await lookupElevations([points[0]]);
  expect(await lookupElevations(points, end.signal)).toEqual([10, null]);
});

test('the oldest of 4000 kept elevations make room for new ones', async () => {
  // Age is the order of the object's keys. Keys like '0.5,1' stay in the order of insertion,
  // whereas whole numbers would be sorted to the front. One entry too many then drops '0.5,1'.
  await persistElevations(Array.from({ length: 4000 }, (_, index) => [`${index}.5,1`, index]));
  await persistElevations([['new', 1]]);
  const kept = Object.keys((await kvStore.getItem<object>(storeKey)) ?? {});
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([4000, '1.5,1', 'new']);
});

// Gaps between two values are filled in even steps, so 10 and 40 with two gaps give 20 and 30.
// Gaps at the ends take the nearest value, and a list without values stays as it is.
test.each([
  [
    [null, 10, null, null, 40, null],
    [10, 10, 20, 30, 40, 40],
  ],
  [
    [null, null],
    [null, null],
  ],
])('gaps in %j become %j', (values, filled) => {
  expect(fillElevationGaps(values)).toEqual(filled);
});

const showReadout = () => {
  document.body.innerHTML = '<span id="sbElev">–</span>';
  return () => document.getElementById('sbElev')?.textContent;
};

test('the readout shows the newest point alone, in the units of the user', async () => {
  const text = showReadout();
  let answerLate = (_answer: unknown): void => {};
  const late = new Promise<unknown>((resolve) => {
    answerLate = resolve;
  });
  answerRequests((url) => (url.searchParams.get('latitude') === '1.00000' ? late : { elevation: [1000] }));
  const first = updateElevationReadout({ lat: 1, lng: 1 });
  // The first lookup must be under way before the second one overtakes it.
  await eventually(() => expect(text()).toBe('…'));
  await updateElevationReadout({ lat: 2, lng: 2 });
  // The older answer, 1 m, comes last and must not replace the 1000 m of the newer point.
  answerLate({ elevation: [1] });
  await first;
  expect(text()).toBe('3,281 ft / 1,000 m');
  settings.elevUnit = 'm';
  await updateElevationReadout({ lat: 2, lng: 2 });
  expect(text()).toBe('1,000 m / 3,281 ft');
  // Without a network the units stay and the numbers become dashes, even for a point that was
  // shown just before.
  setOnline(false);
  await updateElevationReadout({ lat: 2, lng: 2 });
  expect(text()).toBe('– ft / – m');
});

test('the readout says when no source knows the point', async () => {
  const text = showReadout();
  answerRequests(() => undefined);
  await updateElevationReadout({ lat: 2, lng: 2 });
  // Unlike the text without a network, this one has no units.
  expect(text()).toBe('– –');
});
