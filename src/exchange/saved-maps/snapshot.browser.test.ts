import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { resetModuleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { kvStore, partingStore } from '../../core/storage/key-value-store';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { deleteObject } from '../../objects/store/deletion';
import { leaveChanges } from '../../objects/store/item-journal';
import { addMapObjects, changeItems } from '../../objects/store/local-changes';
import { findObject, mapObjects, objectFolders, opPeriods } from '../../objects/store/object-store';
import { loadMapItems, persistMapItems } from '../../objects/store/persistence';
import { applyRemoteItem } from '../../objects/store/remote-merge';
import { createSearchPeriod } from '../../objects/store/search-periods';
import { itemTombstones } from '../../objects/store/tombstones';
import { eventually } from '../../testing/eventually';
import { recordSent } from '../../testing/item-feed';
import { showPageFrame } from '../../testing/page-frame';
import { quarlUndo } from '../../ui/undo-banner';
import { openSnapshot, snapshotMap } from './snapshot';

const photo = 'data:image/png;base64,iVBORw0KGgo=';
const latlng = { lat: 47, lng: 11 };
const latlngs = [latlng, { lat: 47.1, lng: 11.2 }];
const setView = vi.fn();

beforeEach(() => {
  showPageFrame();
  const view = { getCenter: () => latlng, getZoom: () => 12, setView, getSource() {}, getLayer() {} };
  setCurrentMap(view as unknown as MapView);
});

afterEach(persistMapItems); // what waits would be saved by the next test

test('a snapshot brings back the map as it was, whatever was changed since, and tells the team', async () => {
  const period = createSearchPeriod('Day 1');
  const [camp, ring] = addMapObjects([
    { type: 'marker', latlng, name: 'Camp', desc: 'x'.repeat(30_000), photo },
    { type: 'range', latlng, customRadii: [2000], rings: 1, color: '#663399' },
    { type: 'polygon', latlngs, sar: { OpPeriod: period.id, Assignment: 'y'.repeat(2000) }, folderId: null },
  ]);
  settings.mapTitle = 'Ridge';
  const snapshot = snapshotMap();
  const whole = structuredClone(snapshot);

  changeItems([camp], { name: 'Moved', latlng: { lat: 1, lng: 1 } });
  changeItems([ring], { customRadii: [1] });
  const [added, deleted] = addMapObjects([2, 3].map((lat) => ({ type: 'marker', latlng: { lat, lng: 2 } })));
  deleteObject(deleted.id);
  settings.mapTitle = 'Other';
  const sent = recordSent();

  for (const _ of [1, 2]) {
    expect(await openSnapshot(snapshot, '')).toEqual({ unreadable: 0, isSaved: true });
    const times = { updatedAt: expect.any(Number) };
    expect(snapshotMap()).toEqual({ ...whole, objects: whole.objects.map((item) => ({ ...item, ...times })) });
    await quarlUndo(); // the deletion belongs to the map that is gone
    expect(mapObjects()).toHaveLength(3);
    changeItems([mapObjects()[0]], { name: 'Changed again' });
  }
  expect(settings.mapTitle).toBe('Ridge');
  expect(setView).toHaveBeenLastCalledWith(latlng, 12);
  expect(sent.filter((entry) => entry.startsWith('-'))).toEqual([`-${added.id}`]);
  expect(sent).toContain(`+${camp.id}`);
});

test('a map from another device keeps the photos of this one, and is newer than what a fast clock has changed', async () => {
  const [{ id }] = addMapObjects([{ type: 'marker', latlng, name: 'Camp' }]);
  const snapshot = snapshotMap();
  const [item] = changeItems([{ id }], { photo });
  const ahead = Date.now() + 600_000;
  applyRemoteItem({ ...item, name: 'theirs', updatedAt: ahead }, 'peer');
  expect(findObject(id)?.name).toBe('theirs');
  await openSnapshot(snapshot, '');
  expect(findObject(id)).toMatchObject({ name: 'Camp', photo });
  expect(findObject(id)?.updatedAt).toBeGreaterThan(ahead);
});

test('of a stranger’s records only what is usable reaches the map', async () => {
  const objects = [
    null,
    { type: 'marker', name: 'nowhere' },
    { type: 'marker', latlng: { lng: 5 } },
    { type: {}, id: {}, name: {}, color: 'url(x)', latlng, folderId: [], photo: 'https://example.com/', extra: 1 },
    { type: 'line', latlngs: [[47, 11], null, { lat: 99, lng: 0 }, { lat: '48', lng: 12 }] },
  ];
  const { unreadable } = await openSnapshot(
    {
      objects,
      folders: [null, { id: {} }, { id: 'f', name: {} }],
      opperiods: 7,
      center: { lat: 100, lng: 0 },
      zoom: 3,
    },
    'From a file',
  );
  expect(unreadable).toBe(3);
  const [marker, line] = mapObjects();
  expect(marker).toMatchObject({ type: 'marker', name: 'Marker 1', color: undefined, latlng });
  expect(marker).not.toHaveProperty('extra');
  expect(marker.photo).toBeUndefined();
  expect(line.latlngs).toEqual([latlng, { lat: 48, lng: 12 }]);
  expect(objectFolders().map(({ name }) => name)).toEqual(['', 'Markers', 'Lines & Polygons']);
  expect(opPeriods()).toEqual([]);
  expect(setView).not.toHaveBeenCalledWith({ lat: 100, lng: 0 }, 3);
  expect(settings.mapTitle).toBe('From a file');
});

test('a map of which nothing can be read leaves the present one alone', async () => {
  await loadMapItems();
  addMapObjects([{ type: 'marker', latlng }]);
  const before = [...mapObjects()];
  await expect(openSnapshot({ objects: [{}] }, '')).rejects.toThrow('Nothing in this map could be read');
  expect(mapObjects()).toEqual(before);
});

test.each([
  ['that the device has no room for leaves the present one in the storage', true, ['both', 'old']],
  ['is there again when the page was closed before it was stored', false, ['both', 'new']],
])('a large map %s', async (_, isFull, expected) => {
  for (const store of [kvStore, partingStore]) await store.clear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const add = (name: string) => addMapObjects([{ id: name, type: 'marker', latlng, name }]);
  add('both');
  const snapshot = snapshotMap();
  const desc = 'x'.repeat(400); // together too long for the local storage
  const places = Array.from({ length: 300 }, (_, index) => ({ lat: 1, lng: index / 9 }));
  const large = places.map((latlng, id) => ({ id, type: 'marker', name: 'new', desc, latlng }));
  add('old');
  expect(await persistMapItems()).toBe(true);

  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  if (isFull) {
    put.mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
  }
  const opened = openSnapshot({ ...snapshot, objects: [...snapshot.objects, ...large] }, '');
  if (isFull) expect((await opened).isSaved).toBe(false);
  else await eventually(() => expect(mapObjects()).toHaveLength(301));
  applyRemoteItem({ id: 'old', type: 'marker', latlng, updatedAt: 1 }, 'peer');
  expect(findObject('old')).toBeUndefined();

  leaveChanges();
  resetModuleState();
  await loadMapItems();
  expect(new Set(mapObjects().map(({ name }) => name))).toEqual(new Set(expected));
  expect(itemTombstones.get('old') === null).toBe(isFull);
});
