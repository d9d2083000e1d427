/*
 * Drives the view mode switches on a small real map and compares the stored mode with what the
 * renderer reports. Elevation comes from a protocol made up here, so terrain can be set up without
 * a network. Besides the plain switches, the tests cover presses in quick succession, a renderer
 * that throws for the globe, and a device profile too weak for it.
 */
import { addProtocol } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { countActiveOverlays } from '../../core/device-profile';
import { services } from '../../core/services';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { currentViewMode } from '../camera/view-mode';
import type { MapView } from '../map-view';
import { cycleMapView, setViewMode, toggle3D, toggleGlobe } from './view-mode-switch';

let map: MapView;

beforeEach(async () => {
  // Only the description of the source is answered and each tile fails: enough for the source and
  // the terrain to exist.
  addProtocol('test-elevation', async ({ url }) => {
    if (url.endsWith('tilejson')) return { data: { tilejson: '3.0.0', tiles: ['test-elevation://{z}/{x}/{y}'] } };
    throw new Error('no elevation here');
  });
  services.elevationTiles = 'test-elevation://tilejson';
  map = await showSmallMap();
});
afterEach(removeSmallMap);

/**
 * A map without a projection of its own counts as mercator, so that both cases compare alike.
 */
const view = () => ({
  mode: currentViewMode(),
  projection: map.getProjection()?.type ?? 'mercator',
  pitch: Math.round(map.getPitch()),
  relief: map.getTerrain() !== null,
  elevation: map.getSource('terrainDEM') !== undefined,
});

test('terrain and globe are switched one by one, at the same place', async () => {
  const flat = { mode: 'flat', projection: 'mercator', pitch: 0, relief: false, elevation: false };
  expect(view()).toEqual(flat);
  await toggle3D();
  const terrain = { mode: 'terrain', projection: 'mercator', pitch: 50, relief: true, elevation: true };
  expect(view()).toEqual(terrain);
  await toggleGlobe();
  // On the globe the relief is off, but the elevation source and the pitch of 50 stay, and the
  // next press brings the terrain back.
  expect(view()).toEqual({ ...terrain, mode: 'globe-terrain', projection: 'globe', relief: false });
  await toggleGlobe();
  expect(view()).toEqual(terrain);
  await toggle3D();
  expect(view()).toEqual(flat);
  expect(map.getCenter().lat).toBeCloseTo(46.5);
  expect(map.getZoom()).toBeCloseTo(10);
});

test('presses faster than the style loads all count', async () => {
  // No press waits for the one before. Each starts from the mode just set: flat, terrain,
  // globe-terrain, then globe.
  await Promise.all([toggle3D(), toggleGlobe(), toggle3D()]);
  expect(view()).toMatchObject({ mode: 'globe', projection: 'globe', relief: false, elevation: false });
});

test('a globe that the driver refuses leaves the rest of the view', async () => {
  const setProjection = map.setProjection.bind(map);
  // Only the globe throws. Other projections reach the real method, which was bound before the spy
  // took its place.
  vi.spyOn(map, 'setProjection').mockImplementation((projection) => {
    if (projection.type === 'globe') throw new Error('shader failed');
    return setProjection(projection);
  });
  await setViewMode('terrain');
  await toggleGlobe();
  expect(view()).toMatchObject({ mode: 'terrain', projection: 'mercator', pitch: 50, relief: true });
  expect(document.getElementById('qStatusBanner')?.textContent).toContain('not supported by this device');
});

test('weak devices get no globe', async () => {
  // Five active overlays are enough here to bring the device profile to severe, which rules out
  // the globe.
  countActiveOverlays.connect(() => 5);
  await toggleGlobe();
  expect(currentViewMode()).toBe('flat');
  expect(document.getElementById('qStatusBanner')?.textContent).toContain('needs more graphics memory');
  await setViewMode('terrain');
  expect(map.getMaxPitch()).toBe(55);
  await cycleMapView();
  expect(currentViewMode()).toBe('flat');
});
