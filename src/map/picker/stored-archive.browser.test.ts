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

vi.mock(import('../../archives/archive-reader'), { spy: true });

const record = makeArchiveRecord({ tileType: 2 });

beforeEach(async () => {
  localStorage.clear();
  await showSmallMap();
  offlineArchives().push(record);
});
afterEach(removeSmallMap);

test('a start leaves out the saved map that the last start never drew, and says so', async () => {
  vi.mocked(mountArchive).mockReturnValue(new Promise(() => {})); // as a map that stops the page
  void openStoredArchive('archive:a1');
  await eventually(() => expect(mountArchive).toHaveBeenCalledOnce());

  await openStoredArchive('archive:a1');
  expect(mountArchive).toHaveBeenCalledOnce();
  expect([currentBaseKey(), settings.baseLayer]).toEqual([defaultBaseKey, defaultBaseKey]);
  expect(document.getElementById('qStatusBanner')?.textContent).toContain('"Ridge" is not shown');
});

test('a map that was drawn, or left before that, is opened again', async () => {
  const archive = { record, tileUrl: 'test-tiles://a1' } as Awaited<ReturnType<typeof mountArchive>>;
  vi.mocked(mountArchive).mockResolvedValueOnce(archive);
  await openStoredArchive('archive:a1');
  expect(localStorage.getItem('quarlith_opening_map')).toBeNull();

  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  void openStoredArchive('archive:a1');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(localStorage.getItem('quarlith_opening_map')).toBeNull();
});
