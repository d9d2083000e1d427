/*
 * Exercises the shadings in a browser page with a small map and made-up elevation, from the
 * switches down to the pixels. The tests serve ground of a known steepness as the elevation
 * service, save it as an archive, or both, so that a tile's colour tells which source it was made
 * of. Some ask computeSlopeTile for one fixed tile and read its middle pixel; others let the map
 * ask for its own tiles and read the legend. Before each test the saved archives are cleared and
 * the map is shown anew, since elevation left over from one test would colour the tiles of the
 * next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { archiveStore } from '../../archives/offline-stores';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { currentMap } from '../../map/map-view';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { applyNightShade } from '../../map/overlays/night-shade';
import { retryFailedTiles } from '../../map/renderer/failed-tiles';
import { answerRequests, drawElevationTile, elevationTileOf, saveElevation } from '../../testing/elevation';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions } from '../../ui/page-actions';
import * as feature from './feature';
import {
  setSunShadeTime,
  setTerrainBands,
  toggleSlopeAngle,
  toggleSlopeAspect,
  toggleSunShade,
  toggleTerrainBands,
} from './feature';
import { recolorSlopes } from './slope-layers';
import { answerSlopeTile, computeSlopeTile, terrainBandsMode } from './slope-tiles';

const area = { minLat: 46.4, minLon: 7.9, maxLat: 46.6, maxLon: 8.1 };
/**
 * Spans about 7.998 to 8.086 degrees east and 46.50 to 46.56 north, so it lies wholly within the
 * saved area and no edge of the archive shows in it.
 */
const tile = { z: 12, x: 2139, y: 1448 };
/** Falls towards the west; its steepness tells where it comes from. */
const slopeOf = (degrees: number) => (lat: number, lng: number) =>
  (lng - 8.04) * 111_195 * Math.cos((lat * Math.PI) / 180) * Math.tan((degrees * Math.PI) / 180) + 3000;
/**
 * What 28 degrees looks like, the steepness that the tests save; orange is the 32 degrees that
 * they serve.
 */
const yellow = [255, 255, 0];
const orange = [255, 165, 0];

addPageActions(feature);

/**
 * Read while the module loads, before the setup below puts another address in its place; the coast
 * test needs the default again.
 */
const { elevationTiles: defaultElevation } = services;

beforeEach(async () => {
  await archiveStore.clear();
  showPageFrame();
  services.elevationTiles = 'https://ground.invalid/tilejson.json';
  await showSmallMap();
});
afterEach(removeSmallMap);

/**
 * Requests for anything but an elevation tile get no drawing. The list that comes back holds the
 * requests made, for tests that check what was asked.
 */
const serveSlope = (degrees: number) =>
  answerRequests((url) => {
    const asked = elevationTileOf(url);
    return asked && drawElevationTile(slopeOf(degrees), asked);
  });
/**
 * Changes only what the browser reports. Tiles are requested without a network too, so the tests
 * also make the requests themselves fail.
 */
const goOffline = () => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);

/** The colour in the middle of the tile, to the next ten: a picture keeps translucent colours roughly. */
async function colorOf(mode: string, signal = new AbortController().signal) {
  // Goes past the map and its protocol, so no overlay has to be on and no request of the map
  // replaces this one.
  const { png, isFinal } = await computeSlopeTile(tile, mode, signal);
  if (!png) return { color: null, isFinal };
  const canvas = new OffscreenCanvas(256, 256).getContext('2d') as OffscreenCanvasRenderingContext2D;
  canvas.drawImage(await createImageBitmap(new Blob([png])), 0, 0);
  return { color: [...canvas.getImageData(128, 128, 1, 1).data].slice(0, 3), isFinal };
}
/**
 * Negative digits widen the tolerance: the difference must stay below 10^0.8 / 2, about 3.2, so
 * 165 accepts 162 to 168.
 */
const close = (color: number[]) => color.map((part) => expect.closeTo(part, -0.8));

test('above the zoom of the saved elevation the service is asked first, and a part of the saved tile stands in for it', async () => {
  await saveElevation(slopeOf(28), { ...area, size: 512 });
  const requested = serveSlope(32);
  await toggleSlopeAngle(true);
  expect(await colorOf('angle')).toEqual({ color: close(orange), isFinal: true });
  expect(requested.some(({ pathname }) => pathname === '/12/2139/1448.webp')).toBe(true);

  // From here on the service fails, which leaves the saved 28 degrees. The aspect is asked for
  // because the angle tile was final and is kept under its mode and address: asking for it again
  // would return the kept picture without looking for elevation.
  answerRequests(() => undefined);
  await toggleSlopeAspect(true);
  expect(await colorOf('aspect')).toMatchObject({ color: close([180, 90, 215]), isFinal: false });
});

test('without a network the shading is made of saved elevation, and refused when there is none', async () => {
  goOffline();
  answerRequests(() => Promise.reject(new TypeError('Failed to fetch')));
  await toggleSlopeAngle(true);
  expect(document.body.textContent).toContain('Slope shading needs the elevation layer');
  // The refusal comes before switchOverlay, so nothing about the overlay reaches the settings.
  expect([isOverlayOnMap('slopeAngle'), settings.overlayState]).toEqual([false, {}]);

  await saveElevation(slopeOf(28), { ...area, size: 512 });
  await toggleSlopeAngle(true);
  expect(isOverlayOnMap('slopeAngle')).toBe(true);
  expect((await colorOf('angle')).color).toEqual(close(yellow));
});

test('a shading that was on is back after a start without a network, and says that elevation is missing', async () => {
  goOffline();
  answerRequests(() => Promise.reject(new TypeError('Failed to fetch')));
  // Stands for what the last visit left behind. It has to be set before the switch, as showShading
  // refuses only an overlay that was not on already.
  settings.overlayState.slopeAngle = { on: true };
  await toggleSlopeAngle(true);
  expect(isOverlayOnMap('slopeAngle')).toBe(true);
  await eventually(() => expect(legend()).toContain('Elevation is missing'));
});

test('elevation that was saved while the shading was on serves it when the network is gone', async () => {
  serveSlope(32);
  await toggleSlopeAngle(true);
  // No archive was open when the shading was switched on. The next tile finds none that covers it
  // and makes savedFor choose again, which is how the new one gets used.
  await saveElevation(slopeOf(28), { ...area, size: 512 });
  goOffline();
  answerRequests(() => Promise.reject(new TypeError('Failed to fetch')));
  expect((await colorOf('angle')).color).toEqual(close(yellow));
});

test('a picture that is none counts as no tile', async () => {
  // The request succeeds, so no failure is noted and the answer stays final; the content can't be
  // shaded, and no other source is left to try.
  answerRequests(() => ({ please: 'log in' }));
  await toggleSlopeAngle(true);
  expect(await colorOf('angle')).toEqual({ color: null, isFinal: true });
});

test('switching off overtakes a switch-on that still looks for elevation', async () => {
  // Not awaited on purpose: it runs as far as the search for elevation, and the switch-off then
  // happens in between.
  const switchedOn = toggleSlopeAngle(true);
  await toggleSlopeAngle(false);
  await switchedOn;
  expect(isOverlayOnMap('slopeAngle')).toBe(false);
});

test('where there is no worker, the page shades the tile', async () => {
  serveSlope(32);
  vi.stubGlobal('Worker', undefined);
  expect((await colorOf('angle')).color).toEqual(close(orange));
});

test('a tile that left the view while it waited is dropped', async () => {
  serveSlope(32);
  const stop = new AbortController();
  const first = colorOf('angle');
  const second = colorOf('aspect', stop.signal);
  // The reason given here is the error that the waiting tile rejects with, and the first tile has
  // a signal of its own and goes on.
  stop.abort(new Error('left the view'));
  await expect(second).rejects.toThrow('left the view');
  expect((await first).color).toEqual(close(orange));
});

test('tiles asked for before a change of the bands keep the colours of their address', async () => {
  serveSlope(32);
  const all = (color: string) => ({ variable: 'slope' as const, bands: [{ min: 0, max: 90, color }] });
  setTerrainBands(all('#ff0000'));
  // This call also stores the red bands under the mode it returns, so they are still found after
  // the settings have turned to blue.
  const before = terrainBandsMode(all('#ff0000'));
  await toggleTerrainBands(true);
  setTerrainBands(all('#0000ff'));
  expect((await colorOf(before)).color).toEqual(close([255, 0, 0]));
});

/**
 * Tests further up use this too, which works because their bodies run only after the whole module
 * has loaded.
 */
const legend = () => document.getElementById('mapLegend')?.textContent ?? '';
const timeBar = () => document.getElementById('sunTimeBar');
const press = (label: string) => timeBar()?.querySelector<HTMLElement>(`[aria-label="${label}"]`)?.click();

test('the time bar moves the sun from the last time that was chosen', async () => {
  serveSlope(32);
  setSunShadeTime(Date.UTC(2026, 2, 20, 8));
  await toggleSunShade(true);
  for (let count = 0; count < 3; count++) press('One hour later');
  press('One hour earlier');
  // Starting at 8:00 UTC, three hours later and one earlier make 10:00. Steps counted from any
  // other time than the last chosen one would miss it.
  await eventually(() => expect(settings.sunShadeTime).toBe(Date.UTC(2026, 2, 20, 10)));
  press('Now');
  await eventually(() => expect(settings.sunShadeTime).toBeNull());
  const shown = legend();
  // An hour passes without a redraw of the sun shade, so the legend has to go on naming the time
  // it showed before.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
  await toggleSlopeAngle(true); // draws the legend anew
  expect(legend()).toContain(shown.match(/Sun & shade · [^\n]*[AP]M/)?.[0]);
  await toggleSlopeAngle(false);
  await toggleSunShade(false);
  expect([timeBar(), document.getElementById('mapLegend')?.hidden]).toEqual([null, true]);
});

test('the legend explains what is on the map, in the palette of the settings', async () => {
  serveSlope(32);
  await toggleTerrainBands(true);
  await toggleSlopeAngle(true);
  expect(legend()).toMatch(/Slope angle.*35–45°.*Terrain coloring · elevation\s+-1,640 ft – 3,281 ft/s);
  const steep = () => document.querySelectorAll<HTMLElement>('.map-legend-swatch')[2].style.background;
  expect(steep()).toBe('rgb(255, 40, 40)');
  // The setting alone redraws nothing; recolorSlopes gives the layer the mode angle-cb and draws
  // the legend anew.
  settings.colorblind = true;
  recolorSlopes();
  expect(steep()).toBe('rgb(213, 94, 0)');
});

test('red light turns the slopes into brightness, in the legend too, above the shade on the map', async () => {
  serveSlope(32);
  await toggleSlopeAngle(true);
  // The first number of each swatch's colour is its red part, which serves as the brightness here.
  const colors = () =>
    [...document.querySelectorAll<HTMLElement>('.map-legend-swatch')].map(({ style }) =>
      Number(style.background.match(/\d+/)?.[0]),
    );
  const { nightmode } = document.documentElement.dataset;
  document.documentElement.dataset.nightmode = 'red';
  applyNightShade(currentMap());
  recolorSlopes();
  expect(currentMap()?.getLayersOrder().slice(-2)).toEqual(['night-shade', 'gl-ov-slopeAngle']);
  // Equal to its own sorted set only if no value repeats and each swatch is brighter than the one
  // before.
  expect(colors()).toEqual([...new Set(colors())].sort((a, b) => a - b));
  expect(currentMap()?.getSource('gl-ov-slopeAngle')?.serialize().tiles).toEqual([
    'quarl-slope://angle-red/{z}/{x}/{y}',
  ]);
  document.documentElement.dataset.nightmode = nightmode;
});

test('the legend says once what the shadings in view leave out, and what makes slopes look flatter at theirs', async () => {
  let isServed = false;
  answerRequests((url) => {
    const asked = elevationTileOf(url);
    // An undefined answer counts as a failure, not as an absent tile. The map's tiles are
    // therefore recorded as failed, and retryFailedTiles has something to ask for again.
    return isServed && asked ? drawElevationTile(() => 500, asked) : undefined;
  });
  const rows = () => document.getElementById('mapLegendSections')?.textContent?.replace(/\s+/g, ' ').trim();
  currentMap()?.jumpTo({ center: [8, 46.5], zoom: 12 });
  await toggleSlopeAspect(true);
  await toggleSunShade(true);
  // No capital letter may follow the note, which rules out a second note or another section after
  // it, although two shadings lack the same elevation.
  await eventually(() => expect(rows()).toMatch(/NW Sun.* below the horizon Elevation is missing[^A-Z]*$/));
  isServed = true;
  retryFailedTiles();
  await eventually(() => expect(rows()).toMatch(/ below the horizon$/));

  // Below zoom 12 the elevation counts as coarse. The note belongs to the slope angle alone:
  // aspect and sun shade stay on at this zoom, yet it goes when the angle is switched off.
  currentMap()?.jumpTo({ zoom: 10 });
  await toggleSlopeAngle(true);
  await eventually(() => expect(rows()).toMatch(/60°\+ Zoom in: ground can be steeper than shown Aspect.* horizon$/));
  await toggleSlopeAngle(false);
  await eventually(() => expect(rows()).not.toContain('steeper'));
});

test('at the coast nothing is missing, since the default service has no tiles of the sea alone', async () => {
  answerRequests(() => new Response('', { status: 404 }));
  // The same tile and mode can be asked for three times, because an answer without a picture is
  // not kept.
  const elevation = async () => (await computeSlopeTile(tile, 'angle', new AbortController().signal)).elevation;
  expect(await elevation()).toBe('missing'); // another service may have a region alone
  services.elevationTiles = defaultElevation;
  expect(await elevation()).toBe('fine');
  // A failed request proves nothing about the sea, so the elevation is missing even with the
  // default service.
  answerRequests(() => undefined);
  expect(await elevation()).toBe('missing');
});

test('a tile that is asked for anew while it is on its way gets the newest picture twice', async () => {
  serveSlope(32);
  const ask = (mode: string) =>
    answerSlopeTile({ url: `quarl-slope://${mode}/12/2139/1448`, type: 'image' }, new AbortController());
  // Both modes belong to the sun shade, so the two requests share one key. The second aborts the
  // first, whose promise then settles with the second's answer: the very same buffer, not a copy.
  const [before, after] = await Promise.all([ask('sun-29000000'), ask('sun-29000060')]);
  expect((before.data as ArrayBuffer).byteLength).toBeGreaterThan(0);
  expect(before.data).toBe(after.data);
});
