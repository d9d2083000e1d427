/*
 * Runs openStoredArchive in a real browser, with a small map and one saved archive in the list.
 * The tests leave a note in localStorage, or hold the lock of the same name, as an earlier start
 * or another page would have done. They then look at which base layer is on show and whether the
 * note is gone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { offlineArchives } from '../../archives/archive-list';
import { mountArchive } from '../../archives/archive-reader';
import { settings } from '../../core/settings/settings';
import { makeArchiveRecord } from '../../testing/archives';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { defaultBaseKey } from '../basemaps/basemap-table';
import { currentBaseKey } from '../basemaps/layer-catalogue';
import { openStoredArchive } from './stored-archive';

// With spy the real functions stay in place and their calls are recorded, so one test can check
// for no call and another can replace the result.
vi.mock(import('../../archives/archive-reader'), { spy: true });

const record = makeArchiveRecord({ tileType: 2 });

beforeEach(async () => {
  localStorage.clear();
  await showSmallMap();
  offlineArchives().push(record);
});
afterEach(removeSmallMap);

/**
 * Has to equal the key in stored-archive.ts, where it names both the storage entry and the lock.
 */
const noteKey = 'quarlith_opening_map';

test('a start leaves out the saved map that the last start never drew, and says so', async () => {
  localStorage.setItem(noteKey, 'archive:a1');
  await openStoredArchive('archive:a1');
  expect(mountArchive).not.toHaveBeenCalled();
  expect([currentBaseKey(), settings.baseLayer]).toEqual([defaultBaseKey, defaultBaseKey]);
  expect(document.getElementById('qStatusBanner')?.textContent).toContain('"Ridge" is not shown');
});

test('a map that was drawn, or left before that, is opened again', async () => {
  const archive = { record, tileUrl: 'test-tiles://a1' } as Awaited<ReturnType<typeof mountArchive>>;
  vi.mocked(mountArchive).mockResolvedValue(archive);
  await openStoredArchive('archive:a1');
  expect(localStorage.getItem(noteKey)).toBeNull();

  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const opening = openStoredArchive('archive:a1');
  // The note is written only after the lock is granted, so the test waits for it. The event must
  // then clear it at once, while the opening is still under way.
  await eventually(() => expect(localStorage.getItem(noteKey)).toBe('archive:a1'));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(localStorage.getItem(noteKey)).toBeNull();
  await opening;
});

test('a map that another page is opening at this moment is opened here too', async () => {
  // The lock is held until this callback ends, so the inner call doesn't get it and opens the map
  // without reading the note.
  await navigator.locks.request(noteKey, async () => {
    localStorage.setItem(noteKey, 'archive:a1');
    await openStoredArchive('archive:a1');
  });
  expect(currentBaseKey()).toBe('archive:a1');
});
