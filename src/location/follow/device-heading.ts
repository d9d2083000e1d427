/** Which way a device faces, from how it is turned. */
import { normalizeDegrees } from '../../core/geo/great-circle';

export type Orientation = {
  /** In degrees, as the browser reports them: around the vertical, to the front and to the side. */
  alpha: number | null;
  beta?: number | null;
  gamma?: number | null;
  /** Safari's own compass: where the top of the device points. */
  webkitCompassHeading?: number | null;
};

const radians = Math.PI / 180;

/**
 * Where the top of the screen points, or the back of a phone that is held up, whichever is nearer to level: the other one
 * hardly has a direction. `screenAngle` says how far the screen's content is turned. Null without a reading.
 */
export function deviceHeading(orientation: Orientation, screenAngle: number): number | null {
  const { alpha, beta, gamma, webkitCompassHeading } = orientation;
  if (Number.isFinite(webkitCompassHeading)) return normalizeDegrees(Number(webkitCompassHeading) + screenAngle);
  if (typeof alpha !== 'number' || !Number.isFinite(alpha)) return null;

  // The device's axes, to its right, top and front, as [east, north, up]
  const [sinA, cosA] = sinCos(alpha);
  const [sinB, cosB] = sinCos(beta);
  const [sinG, cosG] = sinCos(gamma);
  const right = [cosA * cosG - sinA * sinB * sinG, sinA * cosG + cosA * sinB * sinG, -cosB * sinG];
  const top = [-sinA * cosB, cosA * cosB, sinB];
  const front = [cosA * sinG + sinA * sinB * cosG, sinA * sinG - cosA * sinB * cosG, cosB * cosG];

  const [sinS, cosS] = sinCos(screenAngle);
  const screenTop = top.map((part, axis) => part * cosS + right[axis] * sinS);
  const back = front.map((part) => -part);
  const [east, north] = Math.abs(screenTop[2]) <= Math.abs(back[2]) ? screenTop : back;
  return normalizeDegrees(Math.atan2(east, north) / radians);
}

const sinCos = (degrees: number | null | undefined): [number, number] => {
  const angle = (degrees || 0) * radians;
  return [Math.sin(angle), Math.cos(angle)];
};
