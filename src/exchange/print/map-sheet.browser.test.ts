/*
 * Renders one small sheet and reads its credits from the texts written on the canvas, with a
 * basemap and two overlays set up beforehand.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { createGeoJsonOverlay } from '../../map/basemaps/layer-objects';
import { makeBaseCurrent } from '../../map/picker/basemap-switch';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { renderMapSheet } from './map-sheet';
import { printSettings } from './print-settings';
import { measureSheet } from './sheet-geometry';

afterEach(removeSmallMap);

test('a sheet names who made its basemap and its overlays, each once', async () => {
  await showSmallMap();
  makeBaseCurrent('osm');
  for (const [key, attribution] of [
    ['fires', 'Fires © <a href="https://fires.test/">Agency</a> · © OpenStreetMap contributors'],
    ['hidden', 'Hidden'],
  ]) {
    // The overlay that isn't on the map must not be credited.
    const overlay = Object.assign(createGeoJsonOverlay({ opacity: 1, attribution }), { _onMap: key !== 'hidden' });
    overlayLayers.set(key, overlay);
  }
  // Has to be in place before the sheet is rendered; the text is still drawn.
  const written = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  const layout = { paper: [6, 3], map: [5.4, 1.45], dpi: 100, center: { lat: 46.5, lng: 8 } } as const;
  await renderMapSheet(measureSheet(layout, 24_000), printSettings());
  const texts = written.mock.calls.map(([text]) => text);
  // OpenStreetMap is named by both basemap and overlay but appears once, and the link is reduced
  // to its text.
  expect(texts).toContain('© OpenStreetMap contributors · Fires © Agency');
});
