/*
 * Runs the settings actions and applySettings against a real page and checks what they leave in
 * the settings object, in the attributes of the root element and in the controls. Most tests
 * render a small set of controls first; the others show that the page is brought into line without
 * them. The settings object is shared by all tests and beforeEach doesn't reset it, so a test sets
 * the values that its result depends on or relies on those already there.
 */
import { html, render } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { mountArchive } from '../archives/archive-reader';
import { catalogLoaders } from '../core/i18n/catalogs';
import { settings } from '../core/settings/settings';
import { applyCircularScale } from '../map/map-hooks';
import { registeredArchives } from '../map/renderer/registered-archives';
import { eventually } from '../testing/eventually';
import { applySettings } from './apply-settings';
import { settingsActions as actions } from './settings-actions';

// With spy the module keeps its real functions and records their calls; the last test then gives
// mountArchive a result of its own.
vi.mock(import('../archives/archive-reader'), { spy: true });

const root = document.documentElement;
const find = <Kind extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as Kind;
/**
 * Gives matchMedia a fixed answer to every query. The listener is a stub, so a later change of the
 * device's preference can't be played through it.
 */
const prefersDark = (matches: boolean) =>
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches, addEventListener: vi.fn() } as never);

beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren();
  // Only timeouts are faked, so delayed work such as the saving of the brightness doesn't fire by
  // itself during a test. Promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

/**
 * The night mode button starts with the class nm-red, so the cases that expect an empty class
 * prove that an old one is taken away. The options have no value attribute, and their text serves
 * as the value.
 */
const showControls = () =>
  render(
    html`
      <input type="checkbox" id="dispScaleToggle" /><select id="languageSelect"></select>
      <div id="accentSwatches"></div><span id="accentValue"></span><output id="mapBrightnessVal"></output>
      <select id="coordFormatSelect"><option>dd</option><option>mgrs</option></select>
      <div id="mapCrosshair"></div>
      <div class="layers-icon-row"><button data-click="cycleNightMode" class="nm-red"></button></div>
    `,
    document.body.appendChild(document.createElement('main')),
  );

// The body is empty here, so every lookup of a control finds nothing. A brightness of 0 is a real
// value and must come out as 0.000, not as a default.
test('a page without controls is brought into line all the same', () => {
  Object.assign(settings, { theme: 'light', gloveMode: true, mapMode: 'sar', hideScale: true, mapBrightness: 0 });
  applySettings();
  expect(root.dataset).toMatchObject({ theme: 'light', glove: 'on', mode: 'sar', hideScale: 'on' });
  expect(root.style.getPropertyValue('--map-brightness')).toBe('0.000');
});

test('a step that fails leaves the others', () => {
  // Makes one of the steps of applySettings throw; the theme has to reach the page nevertheless.
  applyCircularScale.connect(() => {
    throw new Error('broken');
  });
  settings.theme = 'light';
  applySettings();
  expect(root.dataset.theme).toBe('light');
});

// The columns are the stored mode, whether the device prefers dark, the expected attribute and the
// button's class. Only 'auto' asks the device: it ends as 'on' or 'off', while 'red' stays red on
// a light one.
test.each([
  ['off', true, 'off', ''],
  ['auto', true, 'on', 'nm-on'],
  ['auto', false, 'off', ''],
  ['red', false, 'red', 'nm-red'],
] as const)('night mode %s on a device that prefers dark: %s', (mode, isDark, expected, buttonClass) => {
  showControls();
  prefersDark(isDark);
  actions.setNightMode(mode);
  expect(root.dataset.nightmode).toBe(expected);
  expect(document.querySelector('.layers-icon-row button')?.className).toBe(buttonClass);
});

// The factor is the stored number divided by 50: 150 is cut to 100 and gives 2.000, 50 gives
// 1.000, and a word counts as 0. The attribute marks each brightness other than the neutral 50.
test.each([
  ['150', 100, '2.000', true],
  ['50', 50, '1.000', false],
  ['bright', 0, '0.000', true],
])('brightness %s is stored as %i', (value, stored, factor, isMarked) => {
  showControls();
  actions.setMapBrightness(value);
  expect(settings.mapBrightness).toBe(stored);
  expect(find('mapBrightnessVal').textContent).toBe(String(stored));
  expect(root.style.getPropertyValue('--map-brightness')).toBe(factor);
  expect(root.hasAttribute('data-map-brightness')).toBe(isMarked);
});

// 'mgrs' is the last format, so the next is 'dd' again. 'auto' is not in the round of night modes
// and leads to its first, 'off'.
test('the coordinate format and the night mode go round their choices', () => {
  showControls();
  settings.coordFormat = 'mgrs';
  actions.cycleCoordFormat();
  expect([settings.coordFormat, find('coordFormatSelect').value]).toEqual(['dd', 'dd']);
  settings.nightMode = 'auto';
  actions.cycleNightMode();
  expect(settings.nightMode).toBe('off');
});

// The interval of 200 survives the first call because the unit before and after is 'ft'. The
// second call changes the unit, and a number chosen for feet no longer fits.
test('another unit of elevations takes the contours back to their own distances, the same one leaves them', () => {
  Object.assign(settings, { elevUnit: 'ft', contourInterval: 200 });
  actions.setElevUnit('ft');
  expect(settings.contourInterval).toBe(200);
  actions.setElevUnit('m');
  expect(settings.contourInterval).toBe('auto');
});

// 'off' is a non-empty string and would count as true if it were stored as it comes. It is
// switched on first so that the second call has something to undo.
test('the select’s "off" switches off', () => {
  actions.setGloveMode('on');
  actions.setGloveMode('off');
  expect([settings.gloveMode, root.dataset.glove]).toEqual([false, 'off']);
});

test('arrow keys move the accent, round the ends, with the focus', () => {
  showControls();
  applySettings();
  // Looked up anew at each call, so the checks see the swatches as they are after the key press.
  const swatches = () => [...find('accentSwatches').querySelectorAll<HTMLElement>('[role=radio]')];
  // Left of the first swatch is the last one, index 5 of six, which is violet.
  swatches()[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowLeft' }));
  expect(settings.accent).toBe('violet');
  expect(document.activeElement).toBe(swatches()[5]);
  expect(swatches().map((swatch) => swatch.ariaChecked)).toEqual(['false', 'false', 'false', 'false', 'false', 'true']);
  expect([root.dataset.accent, localStorage.getItem('quarlith_accent')]).toEqual(['violet', 'violet']);
  expect(find('accentValue').textContent).toBe('Violet');
});

test('the language menu begins with the automatic choice and English', () => {
  // The German entry in the menu, checked below, comes from this loader; its catalogue can be
  // empty because only the menu is looked at.
  catalogLoaders.set('de', async () => ({}));
  showControls();
  applySettings();
  const options = [...find<HTMLSelectElement>('languageSelect').options];
  expect(options.slice(0, 2).map(({ text, value }) => [text, value])).toEqual([
    ['Automatic (English)', 'auto'],
    ['English', 'en'],
  ]);
  expect(options.map((option) => option.text)).toContain('Deutsch — German');
  expect(find('languageSelect').value).toBe('auto');
});

// 'star' isn't among the styles, so it is stored as 'classic', and the crosshair shows again.
test('the crosshair hides when switched off or without a style', () => {
  showControls();
  actions.setCrosshairStyle('off');
  expect(find('mapCrosshair').className).toBe('hidden');
  actions.setCrosshairStyle('star');
  expect([find('mapCrosshair').className, find('mapCrosshair').dataset.crosshair]).toEqual(['', 'classic']);
});

test('an archive basemap is switched to again only until it is open', async () => {
  // The archive is never really opened: the mock hands back just a record with a tile type. The id
  // is the part of the base layer's key after the colon, '7'.
  const mount = vi.mocked(mountArchive).mockResolvedValue({ record: { tileType: 2 } } as never);
  settings.baseLayer = 'archive:7';
  applySettings();
  // The switch goes on after applySettings has returned. The second call must wait until the
  // archive is registered, or it would test the state in which switching again is right.
  await eventually(() => expect(registeredArchives().size).toBe(1));
  applySettings();
  expect(mount).toHaveBeenCalledExactlyOnceWith('7');
});
