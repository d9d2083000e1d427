import { expect, test } from 'vitest';
import { deviceHeading, type Orientation } from './device-heading';
import { angleDelta } from './follow-step';

test.each<[string, Orientation, number, number | null]>([
  ['flat on the hand', { alpha: 300, beta: 10, gamma: 0 }, 0, 60],
  ['held up', { alpha: 300, beta: 85, gamma: 0 }, 0, 60],
  ['tilted to the side', { alpha: 300, beta: 0, gamma: 30 }, 0, 60],
  ['on its left side', { alpha: 300, beta: 0, gamma: 0 }, 90, 150],
  ['on its right side', { alpha: 300, beta: 0, gamma: 0 }, 270, 330],
  ['without the other angles', { alpha: 300 }, 0, 60],
  ["with Safari's compass, on its left side", { alpha: 1, webkitCompassHeading: 300 }, 90, 30],
  ['without a compass', { alpha: null }, 0, null],
])('the heading of a phone %s', (_, orientation, screenAngle, heading) =>
  expect(deviceHeading(orientation, screenAngle)).toEqual(heading === null ? null : expect.closeTo(heading)),
);

/** As browsers report a phone that is held upright to the north, leans to its side and is tipped back, in degrees. */
function reportAttitude(lean: number, tip: number): Orientation {
  const degrees = (angle: number) => (angle * 180) / Math.PI;
  const [s, t] = [lean, tip].map((angle) => (angle * Math.PI) / 180);
  const top = [Math.sin(s), Math.cos(s) * Math.sin(t), Math.cos(s) * Math.cos(t)];
  const rightUp = -Math.sin(s) * Math.cos(t);
  const frontUp = Math.sin(t);
  const side = Math.sign(frontUp); // the browser's last angle stays within a quarter turn
  const beta = degrees(Math.asin(top[2]));
  return {
    alpha: degrees(Math.atan2(-top[0] * side, top[1] * side)),
    beta: side > 0 ? beta : 180 - beta,
    gamma: degrees(Math.atan2(-rightUp * side, frontUp * side)),
  };
}

test.each([
  [1, 0.5],
  [-1, 0.5],
  [1, -0.5],
  [5, 1],
])('a phone held up leans by %s° and is tipped by %s°: the heading holds', (lean, tip) => {
  const orientation = reportAttitude(lean, tip);
  expect(Math.abs(angleDelta(0, Number(orientation.alpha)))).toBeGreaterThan(25); // useless by itself
  expect(angleDelta(0, deviceHeading(orientation, 0) ?? Number.NaN)).toBeCloseTo(0);
});
