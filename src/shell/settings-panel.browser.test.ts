import { beforeEach, expect, test, vi } from 'vitest';
import * as units from '../core/geo/units';
import { addPageActions, bindControls } from '../ui/page-actions';
import { closeSettings, openSettings, openSettingsPage, settingsBack, showMapPart } from './settings-panel';
import '../app/design/controls.css';
import panel from './settings-panel.html?raw';

const pages = import.meta.glob<string>('./settings/*.html', { query: '?raw', import: 'default', eager: true });
const setDisplayPref = vi.fn();
addPageActions({ openSettings, closeSettings, openSettingsPage, settingsBack, showMapPart, setDisplayPref });

const find = <Found extends HTMLElement>(selector: string) => document.querySelector(selector) as Found;
const isShown = (selector: string) => find(selector).checkVisibility();
const category = (key: string) => find(`.sm-cat[data-page="${key}"]`);
const shownPages = () =>
  [...document.querySelectorAll<HTMLElement>('.sm-page')]
    .filter((page) => !page.hidden)
    .map((page) => page.dataset.page);

beforeEach(() => {
  const markup = panel.replace(/<!-- panel shell\/(\S+) -->/g, (_, name) => pages[`./${name}.html`]);
  document.body.replaceChildren(document.createRange().createContextualFragment(markup));
  bindControls(document);
  openSettings();
});

test('a category opens its page under its name, and Back returns to the list, then closes the settings', () => {
  expect(isShown('#smHomeTitle') && isShown('#smHeadSub')).toBe(true);
  find('#settingsBox').style.cssText = 'height: 100px; overflow: auto';
  find('#settingsBox').scrollTop = 50;
  category('map-display').click();
  expect(shownPages()).toEqual(['map-display']);
  expect(find('#smPageTitle').textContent).toBe('Map Display');
  expect(document.activeElement).toBe(find('#smPageTitle'));
  expect(isShown('#smHomeTitle') || isShown('#smHeadSub') || isShown('#smCats')).toBe(false);
  expect(find('#settingsModal').classList).toContain('sm-in-page');
  expect(find('#settingsBox').scrollTop).toBe(0);

  find('.settings-back').click();
  expect(shownPages()).toEqual([]);
  expect(isShown('#smHomeTitle') && isShown('#smHeadSub') && isShown('#smCats')).toBe(true);
  expect(isShown('#smPageTitle')).toBe(false);
  expect(document.activeElement).toBe(category('map-display'));

  find('.settings-back').click();
  expect(find('#settingsModal').classList).not.toContain('open');
  expect(find('#settingsBackdrop').classList).not.toContain('open');
});

test('rows without an action, and categories without a row, are left out', () => {
  expect(category('map-display').hidden).toBe(false);
  expect(category('map-display').textContent).toContain('Coordinates readout · Weather widget');
  expect(category('map-display').textContent).not.toContain('Brightness'); // this test has no such action
  expect(category('tracks').hidden).toBe(true);
  openSettingsPage('map-display');
  expect(isShown('#mapBrightness')).toBe(false);
  expect(isShown('#dispCoordsToggle')).toBe(true);
});

test('a ticked part of the map is not hidden', () => {
  find('#dispWeatherToggle').click();
  find('#dispWeatherToggle').click();
  expect(setDisplayPref.mock.calls).toEqual([
    ['hideWeather', false],
    ['hideWeather', true],
  ]);
});

test.each([
  ['coordFormatSelect', units.coordFormats],
  ['distUnitSelect', units.distanceUnits],
  ['elevUnitSelect', units.elevationUnits],
  ['areaUnitSelect', units.areaUnitChoices],
  ['bearingUnitSelect', units.angleUnitNames],
  ['northRefSelect', units.northReferenceNames],
])('%s offers every unit', (id, values) => {
  expect([...find<HTMLSelectElement>(`#${id}`).options].map((option) => option.value)).toEqual(values);
});
