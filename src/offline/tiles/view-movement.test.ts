import { beforeEach, expect, test, vi } from 'vitest';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { panVelocityLead, samplePanVelocity } from './view-movement';

/** A movement through these longitudes, 100 ms apart; a degree is 46 tiles wide. */
function move(longitudes: number[], zoom = () => 13): void {
  let step = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => step * 100);
  setCurrentMap({ getZoom: zoom, getCenter: () => ({ lat: 46, lng: longitudes[step] }) } as unknown as MapView);
  for (; step < longitudes.length; step++) samplePanVelocity();
}

beforeEach(() => void vi.stubGlobal('navigator', {}));

const tile = 360 / 2 ** 14;

test.each([
  ['the view goes on as it moved', [8, 8 + tile, 8 + 2 * tile], 7],
  ['but by ten tiles at most', [8, 7], -10],
  ['a single place is no movement', [8], 0],
  ['what was long ago doesn’t count', [0, 8, 8, 8, 8, 8, 8, 8], 0],
])('%s', (_behaviour, longitudes, lead) => {
  move(longitudes);
  expect(panVelocityLead().x).toBe(lead);
});

test('zooming is no movement', () => {
  let zoom = 12;
  move([8, 9], () => zoom++);
  expect(panVelocityLead()).toEqual({ x: 0, y: 0 });
});
