import { expect, test } from 'vitest';
import { angleDelta, followCameraStep, smoothingFactor } from './follow-step';

const frame = 1000 / 60;
const pan = (x: number, engaged = false) => followCameraStep({ x, y: 0 }, 0, null, frame, engaged);

test.each([
  ['far away, it jumps', pan(1500), { centreFraction: 1, snap: true, settled: true, engaged: false }],
  [
    'it closes a part of the gap',
    pan(300),
    { centreFraction: expect.closeTo(0.073, 3), settled: false, engaged: true },
  ],
  ['at rest, it leaves a small offset', pan(5), { panPx: null, settled: true }],
  ['and answers a larger one', pan(9), { settled: false, engaged: true }],
  ['catching up, it centres exactly', pan(5, true), { panPx: expect.anything() }],
  ['to within half a pixel', pan(0.5, true), { panPx: null, settled: true, engaged: false }],
  ['the last step is whole', pan(4, true), { panPx: { x: 4, y: 0 }, centreFraction: 1, settled: true }],
])('the camera glides to the position: %s', (_, step, expected) => expect(step).toMatchObject(expected));

test.each([
  [0, 0.3, null, true],
  [350, 0, expect.closeTo(350.73, 1), false],
  [5, 355, expect.closeTo(4.27, 1), false],
  [0, 0.5, 0.5, true],
  [0, null, null, true],
  [0, Number.NaN, null, true],
])('from bearing %s° to %s° it turns to %s', (from, to, bearing, settled) =>
  expect(followCameraStep(null, from, to, frame, false)).toMatchObject({ panPx: null, bearing, settled }),
);

test('a gap closes as fast at any frame rate', () => {
  const left = (time: number) => 1 - smoothingFactor(time);
  expect(left(16) ** 5).toBeCloseTo(left(80));
  expect([smoothingFactor(0), smoothingFactor(10, 0)]).toEqual([0, 1]);
  expect([angleDelta(10, 190), angleDelta(190, 10), angleDelta(1, 359)]).toEqual([180, 180, -2]);
});
