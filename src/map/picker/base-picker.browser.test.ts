import { beforeAll, beforeEach, expect, test } from 'vitest';
import { eventually } from '../../testing/eventually';
import '../../app/design/tokens.css';
import '../../app/design/controls.css';
import { offlineArchives } from '../../archives/archive-list';
import { settings } from '../../core/settings/settings';
import { makeArchiveRecord } from '../../testing/archives';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import { isPanelOpen } from '../../ui/sheets';
import { currentBaseKey, overlayLayers } from '../basemaps/layer-catalogue';
import { createTileLayer, type TileLayer } from '../basemaps/layer-objects';
import * as layers from '../feature';
import { setProviderKey } from '../keyed/provider-keys';
import { setCurrentMap } from '../map-view';
import { initBaseLayerStack, renderBaseLayerStack } from './base-layer-stack';
import { openBasePicker } from './base-picker';

const select = () => document.getElementById('baseLayerSelect') as HTMLSelectElement;
const findAll = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const texts = (selector: string) => findAll(selector).map((element) => element.textContent.trim());
const listOptions = () => texts('#basePickerList [role=option]');
/**
 * Takes the first match in page order. The title has to be compared too, as buttons with just an
 * icon, such as the one for removal, have no readable text.
 */
const findButton = (within: string, text: string) =>
  findAll(`${within} button`).find((button) => button.textContent?.includes(text) || button.title === text);

beforeAll(() =>
  addPageActions({
    ...layers,
    openMapDataPanel: () => {},
    // Where a choice in the mode `add` ends up: here it puts a layer on top of the order without a
    // renderer.
    addStackLayerFromSelect: async (key: string) => layOver(key),
  }),
);

// The frame has to be there first: the controls are bound to its elements, and the stack takes the
// place of its select.
beforeEach(() => {
  settings.catalogHidden = [];
  showPageFrame();
  bindControls(document);
  initBaseLayerStack();
});

test('the stack takes the place of the select, and the maps that need a key join the select, once', () => {
  // The second call after the one in `beforeEach`; it must add neither a stack nor options.
  initBaseLayerStack();
  expect(findAll('.base-stack')).toHaveLength(1);
  expect(select().closest<HTMLElement>('.layer-select-row')?.hidden).toBe(true);
  // The page's own groups plus those of the maps that need a key, and the same for the options
  // below. Added twice, the second part would count double.
  expect(findAll('#baseLayerSelect optgroup')).toHaveLength(7 + 11);
  expect(findAll('#baseLayerSelect option')).toHaveLength(28 + 54);
  expect(select().value).toBe('vector:vt-eclipse');
});

test('the picker offers what can be shown: no hidden map except the current one, no map that lacks its key', async () => {
  // Both maps are hidden, but the first is the current one and has to stay in the list.
  settings.catalogHidden = ['bm:vector:vt-eclipse', 'bm:topo'];
  openBasePicker();
  expect(listOptions()).toContain('VersaTiles Eclipse');
  expect(listOptions()).toContain('USGS Topo');
  expect(listOptions()).not.toContain('OpenTopoMap');
  expect(listOptions()).not.toContain('Mapbox Outdoors');
  expect(texts('#basePickerList [aria-selected=true]')).toEqual(['VersaTiles Eclipse']);

  await setProviderKey('mapbox', 'pk.test');
  // The picker is opened again because the list is made for the keys known at that time.
  openBasePicker();
  expect(listOptions()).toContain('Mapbox Outdoors');
  await setProviderKey('mapbox', '');
});

test('a choice closes the picker, shows in the panel at once and gives the focus back', () => {
  layers.openLayersPanel();
  const row = findButton('#baseLayersStack', 'VersaTiles Eclipse');
  // A click by script doesn't move the focus, so the row is focused first; otherwise the picker
  // would have nothing to give it back to.
  row?.focus();
  row?.click();
  expect(document.activeElement?.textContent).toContain('VersaTiles Eclipse');
  expect(document.activeElement?.role).toBe('option');

  findButton('#basePickerList', 'OpenTopoMap')?.click();
  expect(isPanelOpen('basePickerSheet')).toBe(false);
  expect(currentBaseKey()).toBe('topo');
  expect(row?.textContent.trim()).toBe('OpenTopoMap');
  // Also shows that redrawing keeps the button element: a new one in its place wouldn't have the
  // focus.
  expect(document.activeElement).toBe(row);
});

test('arrow keys move through the pictures, up and down within a column', () => {
  openBasePicker();
  // Sends the key to whatever has the focus and returns the text of what has it afterwards. The
  // event bubbles, so a listener on the list gets it as well.
  const press = (key: string) => {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    return document.activeElement?.textContent?.trim();
  };
  expect(press('ArrowRight')).toBe('VersaTiles Shadow');
  expect(press('Home')).toBe('VersaTiles Colorful');
  // The number of columns depends on the width, so the test compares left edges instead of
  // expecting a certain map below.
  const left = document.activeElement?.getBoundingClientRect().left;
  expect(press('ArrowDown')).not.toBe('VersaTiles Neutrino');
  expect(document.activeElement?.getBoundingClientRect().left).toBe(left);
  expect(press('ArrowUp')).toBe('VersaTiles Colorful');
  // Just one option can be reached with Tab, and it moves along with the focus.
  expect(findAll('#basePickerList [tabindex="0"]')).toEqual([document.activeElement]);
});

/**
 * The empty object stands for a map: the layer counts as put on it, but nothing is drawn. A key
 * added at the end of the order lies on top.
 */
function layOver(key: string, opacity = 0.7): void {
  overlayLayers.set(key, createTileLayer('', { opacity }).addTo({} as never) as TileLayer);
  settings.overlayOrder = [...(settings.overlayOrder ?? []), key];
}

test('stacked maps stand in the panel, the topmost first, with opacity and removal', async () => {
  // `base:natgeo` has a place in the order but no layer on the map, so it must not be listed.
  settings.overlayOrder = ['base:natgeo'];
  layOver('base:topo');
  layOver('hillshade', 0.6);
  layOver('archive:a1', 0.85);
  // `switchOverlay` does nothing without a map, and with an empty list of layers `syncOverlays`
  // stops before it draws.
  setCurrentMap({ getLayersOrder: () => [] } as never);
  // The tags in the name have to appear as text, not as bold type.
  offlineArchives().push(makeArchiveRecord({ name: '<b>Tetons</b>' }), makeArchiveRecord({ id: 'a2', name: 'Alps' }));
  renderBaseLayerStack();
  const layers = () => texts('.base-stack-layer .ui-row-label');
  expect(layers()).toEqual(['<b>Tetons</b>', 'OpenTopoMap']);

  const slider = document.querySelector<HTMLInputElement>('.base-stack-layer input');
  // Setting the value by script fires no event, so `input` is sent by hand. The text 20 becomes an
  // opacity of 0.2.
  if (slider) slider.value = '20';
  slider?.dispatchEvent(new Event('input'));
  expect(overlayLayers.get('archive:a1')?.getOpacity()).toBe(0.2);
  expect(texts('.base-stack-layer output')).toEqual(['20%', '70%']);

  findButton('#baseLayersStack', 'Add Base Layer')?.click();
  expect(listOptions()).toContain('Mapbox Outdoors'); // its key is asked for when it is picked
  // It is already in the stack, so it isn't offered a second time.
  expect(listOptions()).not.toContain('OpenTopoMap');
  expect(listOptions().at(-1)).toBe('Alps');
  findButton('#basePickerList', 'Esri Satellite')?.click();
  // The action that adds a map is asynchronous, so its row may come later than the click.
  await eventually(() => expect(layers()).toEqual(['Esri Satellite', '<b>Tetons</b>', 'OpenTopoMap']));
  // Laying a map over the basemap leaves the choice of the basemap alone.
  expect(select().value).toBe('vector:vt-eclipse');

  // The first such button belongs to the topmost map, the one just added.
  findButton('.base-stack-layer', 'Remove layer')?.click();
  expect(layers()).toEqual(['<b>Tetons</b>', 'OpenTopoMap']);
});
