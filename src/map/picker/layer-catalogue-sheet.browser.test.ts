import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { offlineArchives } from '../../archives/archive-list';
import { settings } from '../../core/settings/settings';
import { makeArchiveRecord } from '../../testing/archives';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import { isPanelOpen, leaveSheetOver } from '../../ui/sheets';
import { overlayLayers } from '../basemaps/layer-catalogue';
import { createTileLayer, type TileLayer } from '../basemaps/layer-objects';
import * as layers from '../feature';
import { initBaseLayerStack } from './base-layer-stack';
import { openBasePicker } from './base-picker';
import { buildLayerCatalog, closeLayerCatalog, openLayerCatalog, resetLayerCatalog } from './layer-catalogue-sheet';
import { isStyleTweakActive, overlayGroups, stackToggleOff, styleTweakGroups, toggleStyleTweak } from './stack-hooks';

const texts = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const groups = () => texts('#layerCatalogList h3');
const findSwitch = (name: string) =>
  document.querySelector<HTMLInputElement>(`[aria-label="Show ${name} in the menu"]`) as HTMLInputElement;

function search(text: string): void {
  const field = document.getElementById('catalogSearch') as HTMLInputElement;
  field.value = text;
  field.dispatchEvent(new Event('input'));
}

beforeAll(() => addPageActions(layers));

beforeEach(() => {
  settings.catalogHidden = [];
  showPageFrame();
  bindControls(document);
  initBaseLayerStack();
});

test('the catalogue lists the groups of the select by their short names, saved maps as offline', () => {
  const saved = document.createElement('optgroup');
  saved.label = 'PMTiles — offline (imported)';
  saved.append(new Option('USGS Topo · Tetons · raster', 'archive:a1'));
  offlineArchives().push(makeArchiveRecord({ name: 'USGS Topo · Tetons' }));
  document.getElementById('baseLayerSelect')?.append(saved);
  const catalog = buildLayerCatalog();
  expect(catalog.slice(0, 8).map(({ label }) => label)).toEqual([
    'VersaTiles — base',
    'OpenFreeMap — base',
    'topo & terrain — base',
    'imagery — base',
    'aeronautical — base',
    'water & bathymetric — base',
    'streets & general — base',
    'Google Maps — base',
  ]);
  expect(catalog.at(-1)).toEqual({
    label: 'PMTiles — base',
    items: [{ id: 'bm:archive:a1', label: 'USGS Topo · Tetons', icon: 'offline_tiles', tags: ['offline'] }],
  });
  const tagged = catalog.slice(0, -1).flatMap(({ items }) => items.filter(({ tags }) => tags.includes('offline')));
  expect(tagged).toEqual([]);
});

test('a search leaves the groups with a matching layer', () => {
  openLayerCatalog();
  const all = groups();
  search(' ESRI ');
  expect(groups()).toEqual([
    'topo & terrain — base',
    'imagery — base',
    'water & bathymetric — base',
    'streets & general — base',
  ]);
  search('no such map');
  expect(texts('#layerCatalogList')[0]).toContain('No layers match your search.');
  search('');
  expect(groups()).toEqual(all);
});

test('hiding an overlay or style turns it off, and a reset shows every layer again', () => {
  const turnedOff = vi.fn();
  overlayGroups.connect(() => [{ label: 'Weather', items: [{ key: 'smoke', label: 'Smoke', tag: 'online' }] }]);
  styleTweakGroups.connect(() => [{ label: 'Water', items: [{ key: 'rivers', label: 'Rivers' }] }]);
  overlayLayers.set('smoke', createTileLayer('').addTo({} as never) as TileLayer);
  isStyleTweakActive.connect((key) => key === 'rivers');
  stackToggleOff.connect(turnedOff);
  toggleStyleTweak.connect(turnedOff);
  openLayerCatalog();
  for (const name of ['Smoke', 'Rivers', 'OpenTopoMap']) findSwitch(name).click();
  expect(settings.catalogHidden).toEqual(['ov:smoke', 'tw:rivers', 'bm:topo']);
  expect(turnedOff.mock.calls).toEqual([['smoke'], ['rivers']]);

  findSwitch('Smoke').click();
  expect(settings.catalogHidden).toEqual(['tw:rivers', 'bm:topo']);
  resetLayerCatalog();
  expect(settings.catalogHidden).toEqual([]);
  expect(findSwitch('Rivers').checked).toBe(true);
});

test('the way back leads to the picker it was opened from; closing ends both', () => {
  const open = () => ['layerCatalogSheet', 'basePickerSheet'].filter(isPanelOpen);
  openBasePicker();
  openLayerCatalog();
  expect(open()).toEqual(['layerCatalogSheet']);
  expect(leaveSheetOver()).toBe(true);
  expect(open()).toEqual(['basePickerSheet']);

  openLayerCatalog();
  closeLayerCatalog();
  expect(open()).toEqual([]);
  expect(leaveSheetOver()).toBe(false);

  openLayerCatalog();
  closeLayerCatalog(true);
  expect(open()).toEqual([]);
});
