import { expect, test } from 'vitest';
import { computeHaloPad, haloTiers } from './tile-halo';

const desktop = { width: 1000, height: 800, zoom: 10, ...haloTiers.full };

test.each([
  ['a desktop', desktop, { x: 450, y: 360 }],
  ['a small view on a phone', { width: 400, height: 300, zoom: 10, ...haloTiers.constrained }, { x: 256, y: 256 }],
  ['a severe device', { ...desktop, ...haloTiers.severe }, { x: 200, y: 160 }],
  ['a half tilted map', { ...desktop, pitch: 27.5 }, { x: 450, y: 180 }],
  ['a tilted map', { ...desktop, pitch: 60 }, { x: 450, y: 0 }],
  ['a wall of screens', { ...desktop, width: 5000 }, { x: 960, y: 360 }],
  ['the whole world', { ...desktop, zoom: 2 }, { x: 0, y: 0 }],
  ['a halo that is off', { ...desktop, frac: 0 }, { x: 0, y: 0 }],
])('the halo of %s', (_, view, pad) => {
  expect(computeHaloPad(view)).toEqual(pad);
});
