/*
 * Runs the dialogs for basemap regions and for terrain in a real page, pressing rows and answering
 * questions as a user would. Network, storage estimate and online state are replaced through spies
 * where a test needs a certain outcome. Results are read from the page's text, and for a saved
 * terrain from the archive store as well. Downloads go on after the press that starts them, so
 * those tests poll until the page shows the end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { archiveStore } from '../../archives/offline-stores';
import { initBaseLayers, setCurrentBase } from '../../map/basemaps/layer-catalogue';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import * as areas from './feature';
import { openRegionDownload } from './region-download';
import { openTerrainRegionPicker, saveCurrentAreaTerrain } from './terrain-download';

beforeEach(() => {
  showPageFrame();
  initBaseLayers();
  // Fixes the basemap, because the sizes expected in the rows depend on whether it is vector or
  // raster.
  setCurrentBase('cyclosm');
});
afterEach(() => document.body.replaceChildren());

/**
 * Runs of white space from the templates are folded into one space, so texts compare as they read.
 */
const text = (id: string) => document.getElementById(id)?.textContent?.replace(/\s+/g, ' ').trim();
const rows = (list: string) =>
  [...document.querySelectorAll(`#${list} button`)].map((row) => row.textContent?.replace(/\s+/g, ' ').trim());
const pressRow = (list: string) => document.querySelector<HTMLElement>(`#${list} button`)?.click();
/**
 * Does nothing while no question is open, which lets it be called again and again inside a polling
 * loop.
 */
const confirmQuestion = () => document.querySelector<HTMLElement>('#qDlgBackdrop.open [data-act="ok"]')?.click();

test('regions are found by their name and by their group', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Answers the first request alone; later ones reach the real catalog file.
  const fetchFile = vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response('', { status: 503 }));
  await openRegionDownload();
  expect(text('regionDownloadList')).toBe('Failed to load region catalog: region catalog fetch failed: 503');
  await openRegionDownload();
  await openTerrainRegionPicker();
  // One failed and one successful request: the terrain picker finds the catalog already in memory.
  expect(fetchFile).toHaveBeenCalledTimes(2);
  areas.filterRegionDownload(' ALPS');
  expect(rows('regionDownloadList')).toEqual(['European Alps z0–10 ~13.6 MB']);
  // A match on a group's label keeps all regions of that group, whatever their own names.
  areas.filterRegionDownload('europe');
  expect(rows('regionDownloadList')).toHaveLength(14);
  areas.filterRegionDownload('atlantis');
  expect(text('regionDownloadList')).toBe('No regions match.');
  areas.filterTerrainRegions('alps');
  expect(rows('terrainRegionList')).toEqual(['European Alps ~31.6 MB']);
});

test('the highest zoom follows a lowest zoom above it', async () => {
  await openRegionDownload();
  pressRow('regionDownloadList');
  // Setting the value from code fires no input event, hence the direct call after it. The highest
  // zoom stood at 10 and is lifted to 12.
  (document.getElementById('regionDlMinZ') as HTMLInputElement).value = '12';
  areas.onRegionDownloadZoomChange();
  expect([text('regionDlMinZVal'), text('regionDlMaxZVal')]).toEqual(['12', '12']);
  expect(text('regionDlEstimate')).toContain('Large download — several minutes');
});

test('terrain of a region is saved under its name, and a failure is told', async () => {
  await openTerrainRegionPicker();
  areas.filterTerrainRegions('hawaii');
  // Replaced after the picker has loaded the catalog, which would otherwise get this text too.
  // Each call makes a new response, since a body can be read once.
  const tile = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('tile'));
  pressRow('terrainRegionList');
  await eventually(() => {
    confirmQuestion();
    expect(text('saveAreaProgress')).toMatch(/^✓ Terrain saved: Terrain — USA — Hawaii · /);
  });
  // The button has its usual label again when the save is over; the second press must wait for
  // that.
  await eventually(() => expect(text('saveTerrainBtn')).toBe('Save Terrain'));
  const [id] = await archiveStore.keys();
  expect(await archiveStore.getItem(id)).toMatchObject({ kind: 'dem', maxZoom: 10, minLat: 18.5, maxLon: -154.5 });

  vi.spyOn(console, 'error').mockReturnValue();
  tile.mockImplementation(async () => new Response('', { status: 404 }));
  pressRow('terrainRegionList');
  await eventually(() => {
    confirmQuestion();
    expect(text('saveAreaProgress')).toMatch(/^Terrain save failed: /);
  });
  await eventually(() => expect(text('saveTerrainBtn')).toBe('Save Terrain'));
});

test('terrain that there is no room for is not begun without asking', async () => {
  // Leaves 1000 bytes free of a very large quota, so the download is too big for the free room but
  // not for the total, and a question comes instead of a refusal.
  vi.spyOn(navigator.storage, 'estimate').mockResolvedValue({ quota: 2 ** 40, usage: 2 ** 40 - 1000 });
  const request = vi.spyOn(globalThis, 'fetch');
  await openTerrainRegionPicker();
  areas.filterTerrainRegions('hawaii');
  // Forgets the request for the catalog, so that the last check counts just what follows the
  // press.
  request.mockClear();
  pressRow('terrainRegionList');
  await answerDialog('Save terrain');
  await answerDialog('Cancel', '"USA — Hawaii" needs about');
  await eventually(() => expect(text('saveTerrainBtn')).toBe('Save Terrain'));
  expect(request).not.toHaveBeenCalled();
});

test('without a network, terrain of the view isn’t asked for', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  await saveCurrentAreaTerrain();
  expect(document.getElementById('qStatusBanner')?.textContent).toBe('Connect to the internet before saving terrain');
  expect(document.querySelector('#qDlgBackdrop.open')).toBeNull();
});
