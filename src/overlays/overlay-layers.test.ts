import { beforeEach, expect, test, vi } from 'vitest';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import { type MapView, setCurrentMap } from '../map/map-view';
import { eventually } from '../testing/eventually';
import { addPageActions } from '../ui/page-actions';
import { initOverlayLayers } from './overlay-layers';
import { overlayTable } from './overlay-table';

const map = {} as MapView;

beforeEach(initOverlayLayers);

/** Each redraw starts by asking for the layers; without any it ends there. */
const followDrawing = (onDraw: () => void) =>
  setCurrentMap({
    getLayersOrder() {
      onDraw();
      return [];
    },
  } as never);

// The six computed overlays get no layer: 39 - 6 = 33. Making the layers again replaces them under
// the same keys, so the number doesn't grow from test to test.
test('there are 39 overlays, 33 of them with a layer of their own', () => {
  expect(overlayTable.size).toBe(39);
  expect(overlayLayers.size).toBe(33);
});

test('an overlay loads its features once each time it is put on the map, before the overlays are drawn', () => {
  const steps: string[] = [];
  addPageActions({ loadFireHotspots: (force) => steps.push(`load ${force}`) });
  followDrawing(() => steps.push('draw'));
  const layer = overlayLayers.get('fireHotspots');
  layer?.addTo(map);
  layer?.removeFrom(map);
  // One load and one draw come from adding, the second draw from removing.
  expect(steps).toEqual(['load true', 'draw', 'draw']);
  expect(layer).toMatchObject({ _onMap: false, _visible: false });
});

test('the relief is drawn again when its elevation source has been chosen', async () => {
  const draw = vi.fn();
  followDrawing(draw);
  overlayLayers.get('hillshade')?.addTo(map);
  // The first draw happens at once; the second waits for the asynchronous choice of the source.
  expect(draw).toHaveBeenCalledTimes(1);
  await eventually(() => expect(draw).toHaveBeenCalledTimes(2));
});

test('what a server is asked for is in the options of the layer', () => {
  expect(overlayLayers.get('usfsTrails')).toMatchObject({
    options: { minZoom: 11, opacity: 0.9, _isArcgisDynamic: true },
  });
  expect(overlayLayers.get('nlcdLandCover')).toMatchObject({
    _url: 'quarl-wms://nlcdLandCover/{z}/{x}/{y}',
    options: { _isWms: true, _customId: 'nlcdLandCover', _wmsLayers: 'NLCD_2021_Land_Cover_L48' },
  });
  // Without an account service there are no tiles to ask for.
  expect(overlayLayers.get('cdlCropland')).toMatchObject({ _url: '' });
});
