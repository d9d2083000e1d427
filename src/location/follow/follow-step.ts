/** One frame's step of the camera that follows the user: it closes a part of the gap, so that the map glides. */
import { normalizeDegrees } from '../../core/geo/great-circle';

/** Milliseconds in which the gap shrinks to 37 %. */
const timeConstant = 220;

// In pixels
const deadBand = 8;
/** While the camera catches up, it centres exactly. */
const engagedDeadBand = 0.5;
const longestGlide = 1400;
const shortestPan = 0.35;

// In degrees
const bearingDeadBand = 0.4;
const shortestTurn = 0.05;

type Offset = { x: number; y: number };

export type FollowStep = {
  panPx: Offset | null;
  /** How far the map's centre moves towards the position, 0 to 1. */
  centreFraction: number;
  /** Null: the map isn't turned. */
  bearing: number | null;
  snap: boolean;
  settled: boolean;
  engaged: boolean;
};

/** The part of a gap that is closed in this time. */
export function smoothingFactor(frameTime: number, constant = timeConstant): number {
  if (!(frameTime > 0)) return 0;
  return constant > 0 ? 1 - Math.exp(-frameTime / constant) : 1;
}

/** The short way round, in (-180, 180]. */
export function angleDelta(from: number, to: number): number {
  const turn = normalizeDegrees(to - from);
  return turn > 180 ? turn - 360 : turn;
}

/** `offset` leads from the middle of the map to the position. Without a bearing to turn to, `bearingTo` is null. */
export function followCameraStep(
  offset: Offset | null,
  bearingFrom: number,
  bearingTo: number | null,
  frameTime: number,
  engaged: boolean,
): FollowStep {
  const pan = stepPan(offset, frameTime, engaged);
  const turn = stepBearing(bearingFrom, bearingTo, frameTime);
  return { ...pan, bearing: turn.bearing, settled: pan.settled && turn.settled };
}

function stepPan(offset: Offset | null, frameTime: number, engaged: boolean): Omit<FollowStep, 'bearing'> {
  const rest = { panPx: null, centreFraction: 0, snap: false, settled: true, engaged: false };
  const distance = offset ? Math.hypot(offset.x, offset.y) : Number.NaN;
  if (!offset || !Number.isFinite(distance)) return { ...rest, engaged };
  if (distance <= (engaged ? engagedDeadBand : deadBand)) return rest;
  const whole = { ...rest, panPx: offset, centreFraction: 1 };
  if (distance > longestGlide) return { ...whole, snap: true };
  const fraction = smoothingFactor(frameTime);
  if (distance * fraction < shortestPan) return whole;
  const panPx = { x: offset.x * fraction, y: offset.y * fraction };
  return { panPx, centreFraction: fraction, snap: false, settled: false, engaged: true };
}

function stepBearing(from: number, to: number | null, frameTime: number): { bearing: number | null; settled: boolean } {
  if (to === null || !Number.isFinite(from) || !Number.isFinite(to)) return { bearing: null, settled: true };
  const delta = angleDelta(from, to);
  if (Math.abs(delta) <= bearingDeadBand) return { bearing: null, settled: true };
  const turn = delta * smoothingFactor(frameTime);
  if (Math.abs(turn) < shortestTurn) return { bearing: normalizeDegrees(to), settled: true };
  return { bearing: normalizeDegrees(from + turn), settled: false };
}
