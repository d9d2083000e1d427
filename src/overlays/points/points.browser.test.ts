/*
 * Tests the points from storage to map, gathering and file, in a real browser with the real
 * key-value store and a small map. Servers, timers and downloads are replaced where a test needs
 * it, and dialogs are answered through their buttons, so most flows are started without waiting,
 * then answered, then awaited. Three helpers carry the longer paths: one gathers with scripted
 * answers, one exports and catches the file, one hands a file to the import. Storage is emptied
 * before each test, since the stores read from it and merge into it.
 */
import type { FeatureCollection } from 'geojson';
import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writePmtilesArchive } from '../../archives/pmtiles-writer';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { kvStore } from '../../core/storage/key-value-store';
import { unsavedMessages } from '../../core/storage/unsaved';
import { currentMap } from '../../map/map-view';
import { MemoryFile } from '../../testing/archive-files';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { applyStyleTweaks } from '../tweaks/apply-tweaks';
import { styleTweakKeys } from '../tweaks/tweak-choice';
import { exportPoiData, gatherPoiRegion, importPoiData } from './feature';
import { type OverpassStyleKey, overpassStyles, type PoiFeature } from './overpass-styles';
import { writePoiFile } from './poi-file';
import { gatherFirstPoints, initPoiTiles } from './poi-layers';
import {
  addPoiFeatures,
  getOverpassStore,
  loadOverpassStores,
  saveOverpassStores,
  scheduleOverpassSave,
} from './poi-store';
import { refreshOverpassSources, showOverpassStyles } from './poi-view';

/**
 * Made by the style's own conversion, so these features look like gathered ones. The number ends
 * up in an id such as `node/1`, by which the stores tell points apart.
 */
const peak = (id: number, lon = 8, lat = 46.5): PoiFeature =>
  overpassStyles.peaks.toFeatures([{ type: 'node', id, lat, lon, tags: { natural: 'peak', name: `Piz ${id}` } }])[0];
const idsOf = (style: OverpassStyleKey) => [...getOverpassStore(style).features.keys()];
const keyOf = (style: string) => `quarlith_overpass_store_v2:${style}`;

beforeEach(async () => {
  await kvStore.clear();
  // Failed exports and imports warn on the console; several tests provoke that.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(removeSmallMap);

// Storage

test('points of earlier versions move into the stores of their styles, and what was there stays', async () => {
  // Has the id of `peak(1)` but another name, which shows whose copy survives the move.
  const named = { ...peak(1), properties: { ...peak(1).properties, name: 'New' } };
  const boat = { ...peak(3), properties: { ...peak(3).properties, kind: 'boat' } };
  await kvStore.setItem(keyOf('peaks'), { boxes: ['1,1,2,2'], features: [named] });
  // Mixed with entries that must be dropped: a box that is a number, a null, a point without
  // coordinates, and a style called `constructor`, a name that plain objects inherit. The record
  // `outdoorpois` is split: its peak goes to the peaks, its boat to the boat launches.
  await kvStore.setItem('quarlith_overpass_cache_v1', {
    peaks: { boxes: ['0,0,1,1', 5], features: [peak(1), peak(2), null, { ...peak(9), geometry: { type: 'Point' } }] },
    outdoorpois: { boxes: ['3,3,4,4'], features: [peak(4), boat] },
    constructor: { features: [peak(5)] },
  });
  // Only the peaks are asked for, yet the move loads and saves each style found in the old record,
  // so the boat launches are written as well.
  await loadOverpassStores(['peaks']);
  expect(await kvStore.getItem(keyOf('peaks'))).toMatchObject({
    boxes: ['1,1,2,2', '0,0,1,1'],
    features: [{ properties: { name: 'New' } }, peak(2), peak(4)],
  });
  expect(await kvStore.getItem(keyOf('boatlaunches'))).toEqual({ boxes: ['3,3,4,4'], features: [boat] });
  // The old record goes last, once the new ones are stored; a failure before that leaves it for
  // another attempt.
  expect(await kvStore.getItem('quarlith_overpass_cache_v1')).toBeNull();
});

test('while the storage fails nothing that it holds is lost, and the user sees that something isn’t saved', async () => {
  await kvStore.setItem(keyOf('peaks'), { boxes: [], features: [peak(1)] });
  // Breaks loading and saving alike, because a save reads the stored record before it writes. So
  // the failed save can't replace `peak(1)`, which the page has never seen.
  const get = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new Error('broken');
  });
  await expect(loadOverpassStores(['peaks'])).rejects.toThrow('broken');
  addPoiFeatures('peaks', [peak(2)]);
  scheduleOverpassSave(['peaks']);
  expect(await saveOverpassStores()).toBe(false);
  expect(unsavedMessages()).toHaveLength(1);

  get.mockRestore();
  // Nothing is scheduled again here: a style whose save failed stays among the unsaved ones.
  expect(await saveOverpassStores()).toBe(true);
  expect(unsavedMessages()).toEqual([]);
  // One point comes from storage, the other from memory; the save has merged them.
  expect(await kvStore.getItem(keyOf('peaks'))).toMatchObject({ features: { length: 2 } });
});

// The map

test('the source holds the points near the view, also across the date line', async () => {
  const map = await showSmallMap();
  settings.styleTweaks = ['peaks'];
  // The second peak is 1.5° east of the first, outside the padded view. The last two are 0.1° on
  // either side of the date line.
  await kvStore.setItem(keyOf('peaks'), {
    boxes: [],
    features: [peak(1), peak(2, 9.5), peak(3, -179.9), peak(4, 179.9)],
  });
  map.addSource('ql-op-peaks', { type: 'geojson', data: { type: 'FeatureCollection', features: [] } });
  // Only the peaks are turned on, so the other two names are passed over.
  await showOverpassStyles(['peaks', 'caves', 'water']);
  const shown = async () =>
    ((await map.getSource<GeoJSONSource>('ql-op-peaks')?.getData()) as FeatureCollection | undefined)?.features.length;
  expect(await shown()).toBe(1);

  map.on('moveend', refreshOverpassSources);
  map.jumpTo({ center: [8.2, 46.5] });
  expect(await shown()).toBe(1);
  // The view now reaches past 180. One from 179.8 to 180.2, say, is also looked up 360° further
  // west, from -180.2 to -179.8, where the peak at -179.9 lies.
  map.jumpTo({ center: [180, 46.5], zoom: 10 });
  expect(await shown()).toBe(2);
  // Below zoom 6 the source is emptied.
  map.jumpTo({ zoom: 5 });
  expect(await shown()).toBe(0);
  // Counted from here, with the source empty. Zoom 4 changes nothing, the jump back to zoom 10
  // fills it, and the last call finds the view covered and the store as large as before: one call
  // in all.
  const setData = vi.spyOn(map.getSource('ql-op-peaks') as GeoJSONSource, 'setData');
  map.jumpTo({ zoom: 4 });
  map.jumpTo({ center: [8, 46.5], zoom: 10 });
  await showOverpassStyles(['peaks']); // as after each change of another style
  expect(setData).toHaveBeenCalledOnce();
});

test('a style that is on is drawn from its points, and once the archive is there, from that', async () => {
  const map = await showSmallMap();
  settings.styleTweaks = ['peaks'];
  // With the other styles off, the exact list of layers at the end can be compared.
  settings.styleTweaksOff = styleTweakKeys.filter((key) => key !== 'peaks');
  await kvStore.setItem(keyOf('peaks'), { boxes: [], features: [peak(1)] });
  applyStyleTweaks();
  await eventually(() => expect(map.querySourceFeatures('ql-op-peaks')).not.toEqual([]));

  const file = new MemoryFile();
  // One tile of a single byte will do, as only the layers and sources are checked, not what is
  // drawn.
  const tile = { z: 0, x: 0, y: 0, data: new Uint8Array(1) };
  const tileSource = (async function* () {
    yield tile;
  })();
  const bounds = { minLat: -85, minLon: -180, maxLat: 85, maxLon: 180 };
  await writePmtilesArchive(file, { tileSource, tileType: 1, minZoom: 0, maxZoom: 0, bounds });
  services.poiArchive = 'https://points.test/';
  // The first attempt fails, so `initPoiTiles` returns without an archive and waits for the
  // network or the end of a pause.
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await initPoiTiles();
  expect(map.getLayer('ql-op-peaks-icon-pmt')).toBeUndefined();
  services.poiArchive = URL.createObjectURL(new Blob([file.read(0, file.size)]));
  // Stands in for the network coming back, which opens the archive without waiting for the pause
  // to end.
  window.dispatchEvent(new Event('online'));
  await eventually(() =>
    expect(map.getLayersOrder().slice(1)).toEqual(['ql-op-peaks-icon-pmt', 'ql-op-peaks-label-pmt']),
  );
  expect(map.getSource('ql-op-peaks')).toBeUndefined();
});

// Gathering

/** Four areas are in view. The answers are for one area after the other; what comes after them has a peak. */
async function gatherWith(...answers: (number | (() => void))[]) {
  // Only these two functions are faked, and the clock jumps to the next timer by itself, so pauses
  // of seconds pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }).setTimerTickMode('nextTimerAsync');
  settings.styleTweaks = ['peaks', 'contours'];
  services.overpassServers = ['https://overpass.test/'];
  const boxes: string[] = [];
  const pauses: number[] = [];
  // Taken after the fake clock is installed, so the wrapper below notes a delay and then starts a
  // fake timer, not a real one.
  const { setTimeout: startTimer } = globalThis;
  const noteTimer = (run: () => void, delay = 0) => {
    if (delay > 1900 && delay < 5000) pauses.push(delay); // the map has timers of its own, which are shorter
    return startTimer(run, delay);
  };
  globalThis.setTimeout = Object.assign(noteTimer, startTimer); // until the clock is real again
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    // Requests to other addresses fail without using up an answer.
    if (url !== services.overpassServers[0]) return Response.error();
    // The area is read back from the query as the first bracket that starts with a digit:
    // `(46.4,8,46.6,8.2)` gives `46.4,8,46.6,8.2`.
    const box = decodeURIComponent(String(request?.body)).match(/\((\d[^)]*)\)/)?.[1] ?? '';
    boxes.push(box);
    // A number is sent as the status of an empty response. A function runs first, and its request
    // still gets a peak, as do the requests after the last answer.
    const answer = answers.shift();
    if (typeof answer === 'number') return new Response('', { status: answer });
    answer?.();
    const [lat, lon] = box.split(',').map(Number);
    // The id comes from the area's corner: 46.4 and 8 give 4640080. Each area thus has one peak of
    // its own, and the number of new points equals that of the areas answered.
    const found = { type: 'node', id: Math.round(lat * 1e5 + lon * 10), lat, lon, tags: { natural: 'peak' } };
    return Response.json({ elements: [{ type: 'qlkey', tags: { k: 'peaks' } }, found] });
  });
  // Not awaited yet: it waits for the two dialogs that are answered next.
  const gathering = gatherPoiRegion();
  const question = await answerDialog('Gather');
  const result = await answerDialog('OK');
  await gathering;
  return { boxes, pauses, question, result };
}

const setOnline = (isOnline: boolean) => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);

test('areas that are missing when the network goes are named, and alone asked for the next time', async () => {
  // This centre is a corner where four areas of 0.2° meet, so all four are in view.
  (await showSmallMap()).jumpTo({ center: [8, 46.4], zoom: 10 });
  // The network goes during the second request, which is still answered: two areas are done and
  // two are missing.
  const first = await gatherWith(
    () => {},
    () => void setOnline(false),
  );
  expect(first.question).toContain('Gather all 4 areas in this view for: peaks.');
  expect(first.result).toContain('Gathered 2 new POIs across this region. 2 areas are still busy on the servers');
  expect(await kvStore.getItem(keyOf('peaks'))).toMatchObject({ boxes: { length: 2 }, features: { length: 2 } });

  setOnline(true);
  const second = await gatherWith();
  // The boxes stored by the first run keep its two areas from being asked for again.
  expect(second.boxes).toHaveLength(2);
  expect(second.result).toContain('Gathered 2 new POIs across this region. All saved');
  expect(document.getElementById('opGatherToast')?.textContent).toBe('');
});

test('a gathering that the user stops keeps what it has, and says what is missing', async () => {
  (await showSmallMap()).jumpTo({ center: [8, 46.4], zoom: 10 });
  // Pressed from within the second answer, whose peak is kept all the same.
  const stop = () => document.querySelector<HTMLElement>('#opGatherToast button')?.click();
  const { boxes, result } = await gatherWith(() => {}, stop);
  expect(boxes).toHaveLength(2);
  expect(result).toContain('Gathered 2 new POIs across this region. 2 areas are still missing — gather again');
  expect(await kvStore.getItem(keyOf('peaks'))).toMatchObject({ boxes: { length: 2 } });
});

test('where there are more points than a server sends at once, the quarters are asked for', async () => {
  (await showSmallMap()).jumpTo({ center: [8.1, 46.5], zoom: 12 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }).setTimerTickMode('nextTimerAsync');
  settings.styleTweaks = ['peaks'];
  services.overpassServers = ['https://overpass.test/'];
  const boxes: string[] = [];
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    if (url !== services.overpassServers[0]) return Response.error();
    const box = decodeURIComponent(String(request?.body)).match(/\((\d[^)]*)\)/)?.[1] ?? '';
    // `push` returns the new length, so the first request gets 500 points and each later one a
    // single point: 500 + 4 = 504. The ids start at 1000 times the number of the request, so none
    // occurs twice.
    const length = boxes.push(box) === 1 ? 500 : 1;
    const found = Array.from({ length }, (_, id) => ({
      type: 'node',
      id: boxes.length * 1000 + id,
      lat: 46.5,
      lon: 8.1,
    }));
    return Response.json({ elements: [{ type: 'qlkey', tags: { k: 'peaks' } }, ...found] });
  });
  const gathering = gatherPoiRegion();
  await answerDialog('Gather');
  expect(await answerDialog('OK')).toContain('Gathered 504 new POIs across this region. All saved');
  await gathering;
  // The whole area first, then its quarters: south-west, south-east, north-west, north-east.
  expect(boxes).toEqual([
    '46.4,8,46.6,8.2',
    '46.4,8,46.5,8.1',
    '46.4,8.1,46.5,8.2',
    '46.5,8,46.6,8.1',
    '46.5,8.1,46.6,8.2',
  ]);
  // With its quarters done, the whole area counts as gathered.
  expect(getOverpassStore('peaks').boxes).toContain(boxes[0]);
});

test('busy servers get longer pauses, and a second pass for what they left', async () => {
  (await showSmallMap()).jumpTo({ center: [8, 46.4], zoom: 10 });
  // The first three areas are refused and the fourth is answered, so the second pass consists of
  // those three, in the same order.
  const { boxes, pauses, result } = await gatherWith(503, 429, 404);
  // In milliseconds: the second pause is 1.8 times the first, the third is as long, and the fourth
  // is 0.8 of that. Only delays between 1900 and 5000 are noted by the helper.
  expect(pauses).toEqual([1980, 3564, 3564, 2851, 3000, 2500, 2500, 2500]);
  expect(boxes.slice(4)).toEqual(boxes.slice(0, 3));
  expect(result).toContain('Gathered 4 new POIs across this region. All saved');
});

test('what is missing can be gathered again at once', async () => {
  (await showSmallMap()).jumpTo({ center: [8.1, 46.5], zoom: 12 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }).setTimerTickMode('nextTimerAsync');
  settings.styleTweaks = ['peaks'];
  services.overpassServers = ['https://overpass.test/'];
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('', { status: 429 }));
  const gathering = gatherPoiRegion();
  await answerDialog('Gather');
  await eventually(() => expect(document.querySelector('.q-dlg-backdrop.open')?.textContent).toContain('still busy'));
  // Changed while the question is open, so that the second try meets a server that answers.
  asked.mockImplementation(async () => Response.json({ elements: [] }));
  await answerDialog('Gather again');
  expect(await answerDialog('OK', 'Gathered 0 new POIs')).not.toContain('still busy');
  await gathering;
});

test('a style that is turned on where it has no points is gathered, one after the other', async () => {
  (await showSmallMap()).jumpTo({ center: [8.1, 46.5], zoom: 12 });
  settings.styleTweaks = ['peaks', 'caves'];
  services.overpassServers = ['https://overpass.test/'];
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ elements: [] }));
  // The calls for peaks and caves queue up behind each other. Buildings aren't among the styles
  // that are on, so nothing is gathered for them.
  const gathering = [gatherFirstPoints('peaks'), gatherFirstPoints('caves'), gatherFirstPoints('buildings')];
  await answerDialog('Gather', 'for: peaks, caves.');
  await answerDialog('OK', 'Gathered 0 new POIs');
  await Promise.all(gathering); // the caves were asked for as well
  // The first gathering covers both styles that are on; when the turn of the caves comes, their
  // view is already gathered and no second request is made.
  expect(asked.mock.calls.filter(([url]) => url === 'https://overpass.test/')).toHaveLength(1);
});

// The file

async function importFile(content: Blob): Promise<void> {
  // Keeps the browser's file picker closed; the test fills the input itself.
  const click = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  importPoiData();
  click.mockRestore();
  const input = document.querySelector('input[type=file]') as HTMLInputElement;
  // An input takes only a `FileList`, and a `DataTransfer` is the way to make one.
  const files = new DataTransfer();
  files.items.add(new File([content], 'pois.json'));
  input.files = files.files;
  input.dispatchEvent(new Event('change'));
}

test('an exported file comes back once, and tells when it was changed', async () => {
  await exportOf([peak(1), peak(2)]);
  const file = await exportOf([peak(1), peak(2)]);
  // Removed from the page's store only. That store is already loaded, so the import doesn't read
  // the saved copy back and counts this point as new.
  getOverpassStore('peaks').features.delete('node/2');
  await importFile(file);
  expect(await answerDialog('OK')).toContain('Imported 1 new POI (1 already on this device).');
  expect(await kvStore.getItem(keyOf('peaks'))).toMatchObject({ features: { length: 2 } });

  // The text stays valid JSON, but its digest no longer matches the one in the head.
  const changed = new Blob([(await file.text()).replace('Piz 1', 'Piz X')]);
  await importFile(changed);
  await answerDialog('cancel', 'checksum does not match');
  await importFile(changed);
  await answerDialog('Import anyway');
  // Both ids are known, so even after the user agrees the changed name isn't taken over.
  expect(await answerDialog('OK')).toContain('Imported 0 new POIs (2 already on this device).');
});

async function exportOf(features: PoiFeature[]): Promise<Blob> {
  addPoiFeatures('peaks', features);
  scheduleOverpassSave(['peaks']);
  await saveOverpassStores();
  // The export is caught where an object URL is made for it; the click on the link is disabled so
  // that nothing is downloaded.
  const create = vi.spyOn(URL, 'createObjectURL');
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  await exportPoiData();
  const file = create.mock.lastCall?.[0] as Blob;
  create.mockRestore();
  return file;
}

test('an import that the user stops doesn’t make the rest of its area count as gathered', async () => {
  const { features, boxes } = getOverpassStore('peaks');
  const add = features.set.bind(features);
  // Presses stop with each point added. A piece is merged in one go, so all of its points are in
  // before the stop takes effect at the wait for the next piece.
  features.set = (...entry) => {
    document.querySelector<HTMLElement>('#poiImportToast button')?.click();
    return add(...entry);
  };
  // One more than a piece holds, so the stop falls between the first piece and the rest.
  const peaks = Array.from({ length: 2001 }, (_, id) => peak(id));
  const file = await writePoiFile({ peaks: { boxes: ['46,8,47,9'], features: peaks } });
  // A wrong checksum brings up the question.
  await importFile(new Blob([(await file.text()).replace(/"checksum":"\w+"/, '"checksum":"0"')]));
  // The question about the checksum holds it up until the button is there.
  await eventually(() => expect(document.querySelector('#poiImportToast button')).not.toBeNull());
  await answerDialog('Import anyway');
  await eventually(() => expect(features.size).toBe(2000));
  await eventually(() => expect(document.getElementById('poiImportToast')?.textContent?.trim()).toBeFalsy());
  // The boxes are in the last piece, which never arrived. Had they come first, the area would
  // count as gathered with a point missing.
  expect(boxes.size).toBe(0);
});

// In turn: no JSON, JSON that isn't an object, a file cut short, one without any known style, and
// one whose features are an object instead of a list.
test.each([
  ['<html>', 'Unexpected character "<" in JSON'],
  ['5', 'not a QUARLITH POI file'],
  ['{"format":"quarlith-pois","data":{"peaks":{"features":[', 'Unexpected end of JSON input'],
  ['{"type":"FeatureCollection","features":[{"type":"Feature"}]}', 'no recognizable POI data in that file'],
  ['{"__proto__":{"peaks":{}},"peaks":{"features":{"0":{}}}}', 'no recognizable POI data in that file'],
])('the file %s is refused: %s', async (text, reason) => {
  // A refused file must leave this point as it is.
  addPoiFeatures('peaks', [peak(1)]);
  await importFile(new Blob([text]));
  expect(await answerDialog('OK')).toContain(`Import failed: ${reason}`);
  expect(idsOf('peaks')).toEqual(['node/1']);
});

test('the checksum covers exactly the data text of the file', async () => {
  // Time zero gives the head a fixed date, so the pattern can match it literally.
  const text = await (await writePoiFile({ peaks: { boxes: ['1,2,3,4'], features: [peak(1)] } }, new Date(0))).text();
  const [, checksum, data] =
    text.match(
      /^{"format":"quarlith-pois","version":1,"exported":"1970-01-01T00:00:00.000Z","checksum":"(\w{64})","data":(.*)}$/,
    ) ?? [];
  expect(JSON.parse(data).peaks.features).toEqual([peak(1)]);
  // Hashes the text as it stands in the file; parsing and writing it again could change it.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(data));
  // Padding turns 7 into `07`; without it the text could be shorter than the 64 digits of 32
  // bytes.
  expect([...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('')).toBe(checksum);
});

test('with nothing stored there is nothing to export', async () => {
  const exported = exportPoiData();
  await answerDialog('OK', 'Nothing to export yet');
  await exported;
  // The export got this far without any map.
  expect(currentMap()).toBeNull();
  await eventually(() => expect(document.querySelector('.q-dlg-backdrop.open')).toBeNull());
});
