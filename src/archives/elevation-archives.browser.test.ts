/*
 * Checks which elevation archive findLocalDemArchive picks for a view, with three that differ in
 * area, zoom and age.
 */
import { beforeEach, expect, test } from 'vitest';
import { makeArchiveRecord } from '../testing/archives';
import type { ArchiveRecord } from './archive-record';
import { findLocalDemArchive } from './elevation-archives';
import { archiveStore } from './offline-stores';

const square = (edge: number) => ({ minLat: 0, minLon: 0, maxLat: edge, maxLon: edge });

const archives: Partial<ArchiveRecord>[] = [
  { id: 'country', ...square(20), maxZoom: 12, importedAt: 1 },
  { id: 'valley', ...square(4), maxZoom: 9, importedAt: 2 },
  { id: 'elsewhere', minLat: 50, minLon: 50, maxLat: 60, maxLon: 60, maxZoom: 12, importedAt: 3 },
];

beforeEach(async () => {
  await archiveStore.clear();
  await archiveStore.setItem('map', makeArchiveRecord({ id: 'map', ...square(90) }));
  // The ordinary map covers a large area but must not be taken for elevation, so nothing is found
  // yet.
  expect(await findLocalDemArchive()).toBeNull();
  for (const archive of archives)
    await archiveStore.setItem(`${archive.id}`, makeArchiveRecord({ kind: 'dem', ...archive }));
});

// In the third case no archive covers the view from 5 to 52 degrees: "country" shares 15 × 15 =
// 225 square degrees with it, "elsewhere" 2 × 2 = 4. Without usable bounds, "country" and
// "elsewhere" tie at zoom 12 and the later importedAt decides.
test.each([
  ['the smallest that covers the view', { south: 1, west: 1, north: 2, east: 2 }, 'valley'],
  ['one that covers the view, before a finer one that doesn’t', square(15), 'country'],
  ['the one with most of the view, before a newer one', { minLat: 5, minLon: 5, maxLat: 52, maxLon: 52 }, 'country'],
  ['one that meets the view, when none covers it', { minLat: 55, minLon: 55, maxLat: 70, maxLon: 70 }, 'elsewhere'],
  ['the finest and newest without a view', null, 'elsewhere'],
  ['the finest and newest when an edge is unknown', { south: 1, west: 1, north: Number.NaN, east: 2 }, 'elsewhere'],
])('of several elevation archives, %s is taken', async (_, bounds, id) => {
  expect((await findLocalDemArchive(bounds))?.id).toBe(id);
});
