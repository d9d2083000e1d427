import type { GeoJSONFeature } from 'maplibre-gl';
import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import * as features from '../map-hooks';
import { handleMapClick, handleMapDoubleClick, suppressNextMapClick } from './map-click';

const answers: string[] = [];
const feature = (id: unknown) => ({ properties: { id } }) as unknown as GeoJSONFeature;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  answers.length = 0;
  const note = (name: string) => () => void answers.push(name);
  features.handleToolMapClick.connect(note('tool'));
  features.clickListeners.add(note('listener'));
  features.showOverlayFeaturePopup.connect(note('popup'));
  features.showTapMeasure.connect(note('measure'));
  // The result tells whether the click was taken: true with ids, since `push` returns the new
  // length, and false without, which lets the click go on to the overlays.
  features.openClickedItems.connect((ids) => ids.length > 0 && answers.push(`items ${ids}`) > 0);
  settings.tapMeasureGps = true;
});

/** What is drawn under the pointer, by layer. */
function click(drawn: Record<string, GeoJSONFeature[]> = {}, lng = 10) {
  // Answers only for the layers asked for, and keeps its calls so that a test can read the
  // searched area.
  const queryRenderedFeatures = vi.fn((_place: unknown, { layers }: { layers: string[] }) =>
    layers.flatMap((layer) => drawn[layer] ?? []),
  );
  const map = {
    getLayer: (id: string) => drawn[id],
    getLayersOrder: () => Object.keys(drawn),
    queryRenderedFeatures,
  } as unknown as Parameters<typeof handleMapClick>[0];
  handleMapClick(map, { lngLat: { lat: 50, lng }, point: { x: 100, y: 100 } } as Parameters<typeof handleMapClick>[1]);
  return queryRenderedFeatures;
}

/**
 * The ids 7, '8' and '7' become strings and lose their double, which gives `items 7,8`.
 */
const items = { 'markers3d-pins': [feature(7), feature('8')], 'markers3d-labels': [feature('7')] };
const overlay = { 'gl-ov-trails-line': [feature(1)], 'gl-ov-trails-label': [feature(2)] };

test('a click goes to the first that wants it', () => {
  click({ ...items, ...overlay });
  click(overlay);
  // A label layer isn't among the overlays that can be clicked, so the measurement answers.
  click({ 'gl-ov-trails-label': [feature(2)] });
  expect(answers).toEqual(['listener', 'items 7,8', 'listener', 'popup', 'listener', 'measure']);

  answers.length = 0;
  features.activeTool.connect(() => 'line');
  click(items);
  // A marker on the move ends the handling before the tool is asked, so `tool` stays the only
  // answer.
  features.isMovingMarker.connect(() => true);
  click(items);
  expect(answers).toEqual(['tool']);
});

test('a marker that the renderer has yet to place is found before what lies below it', () => {
  // Asked only when the item layers yield nothing: the first click gets 9, the second finds 7 and
  // 8 by itself.
  features.findMarkersAt.connect(() => ['9']);
  click(overlay);
  click(items);
  expect(answers).toEqual(['listener', 'items 9', 'listener', 'items 7,8']);
});

test('the click that ends a drag does not count, a later one does', () => {
  features.activeTool.connect(() => 'line');
  suppressNextMapClick();
  click();
  expect(answers).toEqual([]);
  // The ignored click has used up the suppression, so this one counts although no time has passed.
  click();
  suppressNextMapClick();
  // At exactly 500 milliseconds the suppression is over, even though no click has used it up.
  vi.advanceTimersByTime(500);
  click();
  expect(answers).toEqual(['tool', 'tool']);
});

test('a finger finds items within 10 pixels, a mouse within 5', () => {
  // The first search is the one for items: a square around (100, 100), from 95 to 105 for a mouse.
  const reach = () => click(items).mock.calls[0]?.[0];
  expect(reach()).toEqual([
    [95, 95],
    [105, 105],
  ]);
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  expect(reach()).toEqual([
    [90, 90],
    [110, 110],
  ]);
});

test('points beyond the date line are named as the world names them', () => {
  const clicked = vi.fn();
  features.clickListeners.add(clicked);
  // 196 degrees east is 196 - 360 = -164.
  click({}, 196);
  expect(clicked).toHaveBeenCalledWith({ lat: 50, lng: -164 });
});

test('a double click zooms unless it ended a drawing', () => {
  const preventDefault = vi.fn();
  handleMapDoubleClick({ preventDefault });
  features.activeTool.connect(() => 'marker');
  handleMapDoubleClick({ preventDefault });
  expect(preventDefault).not.toHaveBeenCalled();
  // With a tool in use its own answer decides: only a drawing that was really finished holds back
  // the zoom.
  features.finishTool.connect(() => true);
  handleMapDoubleClick({ preventDefault });
  expect(preventDefault).toHaveBeenCalledOnce();
});
