/*
 * Runs tweaks that need data of their own on a real small map in the browser. Network requests are
 * answered by the tests, which change the shared settings, apply them and then look at the map's
 * sources, the page text and the settings. Tiles and files arrive later, so those results are
 * awaited.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { markMapReady } from '../../map/map-ready';
import type { MapView } from '../../map/map-view';
import { answerRequests, drawElevationTile, elevationTileOf } from '../../testing/elevation';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { applyStyleTweaks } from './apply-tweaks';
import { setContourInterval, toggleStyleTweak } from './feature';
import { renderStyleTweakList } from './tweak-list';

let map: MapView;
beforeEach(async () => {
  showPageFrame();
  services.elevationTiles = 'https://ground.invalid/tilejson.json';
  map = await showSmallMap();
  markMapReady();
});
afterEach(removeSmallMap);

/**
 * A name that matches no button clicks nothing and raises no error; the expectations after it have
 * to notice.
 */
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('#styleTweaksList button')]
    .find(({ textContent }) => textContent?.trim() === name)
    ?.click();

test('contours follow the unit and the interval, up to the edge of the known ground', async () => {
  // A slope that rises 2000 per degree eastwards from longitude 7 and is level from north to
  // south.
  const hillside = (_lat: number, lng: number) => (lng - 7) * 2000;
  answerRequests((url) => {
    const tile = elevationTileOf(url);
    return tile?.x === 267 ? drawElevationTile(hillside, tile, 256) : undefined; // its neighbours aren't known
  });
  const elevations = () => {
    const lines = map.querySourceFeatures('ql-contours', { sourceLayer: 'contours' });
    // The map returns a line once per tile it touches, so repeated elevations are dropped before
    // sorting.
    return [...new Set(lines.map(({ properties }) => properties.ele as number))].sort((a, b) => a - b);
  };
  Object.assign(settings, { elevUnit: 'ft', styleTweaks: ['contours'] });
  applyStyleTweaks();
  await eventually(() => expect(elevations().length).toBeGreaterThan(2));
  // The filter keeps what is no multiple of 400: 600 would leave 200 and fail the test.
  expect(elevations().filter((feet) => feet % 400)).toEqual([]);

  settings.elevUnit = 'm';
  // The settings were changed directly, so the list is drawn again before its button for metres is
  // pressed.
  renderStyleTweakList();
  press('50 m');
  // An elevation such as 150 leaves 50, which multiples of 400 feet can't, so lines left from
  // before don't satisfy this.
  await eventually(() => expect(elevations().some((metres) => metres % 100 === 50)).toBe(true));
  expect(settings.contourInterval).toBe(50);
  setContourInterval('auto');
  await eventually(() => expect(elevations().every((metres) => metres % 100 === 0)).toBe(true));
});

test('county lines that didn’t load are told, and come the next time', async () => {
  // The handler reads this flag at each request, so the same handler first fails and later
  // answers.
  const isAnswered = { yet: false };
  answerRequests(({ pathname }) =>
    isAnswered.yet && pathname.endsWith('.geojson') ? { type: 'FeatureCollection', features: [] } : undefined,
  );
  toggleStyleTweak('countylines');
  await eventually(() => expect(document.body.textContent).toContain('Could not load county and provincial lines'));
  isAnswered.yet = true;
  // Applied twice in a row, so the second call can come while the first is still loading.
  applyStyleTweaks();
  applyStyleTweaks();
  await eventually(() => expect(map.getLayer('ql-county-label')).toBeDefined());
  toggleStyleTweak('countylines');
  // Turning the tweak off has to remove both of its sources, not just the layers.
  expect([map.getSource('ql-counties'), map.getSource('ql-county-lines')]).toEqual([undefined, undefined]);
});

test('a tweak hidden from the menu is listed as long as it is on, and a core tweak stays off once it is turned off', () => {
  settings.catalogHidden = ['tw:water', 'tw:buildings'];
  renderStyleTweakList();
  const listed = (name: string) => document.getElementById('styleTweaksList')?.textContent?.includes(name);
  // Both are hidden, but water is on at the start and stays listed so that it can be turned off.
  expect([listed('Highlight water & lakes'), listed('Highlight buildings')]).toEqual([true, false]);
  press('Highlight water & lakes');
  expect(listed('Highlight water & lakes')).toBe(false);
  // The choice is recorded apart from the list of active tweaks.
  expect(settings.styleTweaksOff).toEqual(['water']);
  toggleStyleTweak('water');
  // Turned on again, the tweak goes to the end of the active list and leaves the list of those
  // turned off.
  expect([settings.styleTweaks, settings.styleTweaksOff]).toEqual([['contours', 'borders', 'water'], []]);
});
