/*
 * Runs restoreOverlays against a small real map and checks which saved overlays return, in what
 * order and with what opacity. Before each test the map is shown and the services get test
 * addresses, and only then are the overlay layers set up; afterwards the map is removed.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { services } from '../core/services';
import { settings } from '../core/settings/settings';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import { activeOverlays, isOverlayOnMap } from '../map/overlays/active-overlays';
import { initOverlayLayers } from '../overlays/overlay-layers';
import { eventually } from '../testing/eventually';
import { removeSmallMap, showSmallMap } from '../testing/small-map';
import { restoreOverlays } from './restore-overlays';

beforeEach(async () => {
  await showSmallMap();
  for (const name of ['openSeaMap', 'openSnowMap', 'blm', 'noaaWeather'] as const)
    services[name] = 'test-tiles://tiles';
  initOverlayLayers();
});
afterEach(removeSmallMap);

test('overlays come back in their places with their opacity, also those that take longer and when one fails', async () => {
  // An empty object has none of a layer's methods, so restoring it fails. It stands first in the
  // state below, ahead of those that must still come back.
  overlayLayers.set('broken', {} as never);
  // This order differs from that of the state, so the result shows which one counts.
  settings.overlayOrder = ['base:topo', 'openseamap', 'archive:gone', 'snowPistes'];
  settings.overlayState = {
    broken: { on: true, opacity: 1 },
    snowPistes: { on: true },
    openseamap: { on: true, opacity: 0.4 },
    'base:topo': { on: true, opacity: 0.5 },
    'archive:gone': { on: true },
    publiclands: { on: false, opacity: 0.1 },
    sunShade: { on: true },
  };
  restoreOverlays();
  // This overlay may arrive after restoreOverlays has returned, hence the wait.
  await eventually(() => expect(isOverlayOnMap('base:topo')).toBe(true));
  // No opacity is saved for snowPistes, which comes back with 0.85.
  expect(activeOverlays().map(([key, layer]) => [key, layer.getOpacity()])).toEqual([
    ['base:topo', 0.5],
    ['openseamap', 0.4],
    ['snowPistes', 0.85],
  ]);
  // An overlay that is off still gets its saved opacity.
  expect(overlayLayers.get('publiclands')?.getOpacity()).toBe(0.1);
  expect(settings.overlayState.sunShade).toEqual({ on: false });
});
