/**
 * Keeps the user's position in the middle of the map and, heading up, turns the map with the user. It moves the map frame
 * by frame while there is something to catch up with, and sleeps otherwise.
 */
import type { EaseToOptions } from 'maplibre-gl';
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { isViewBorrowed } from '../../map/camera/borrowed-view';
import { followMove } from '../../map/camera/follow-moves';
import { isMovingMarker } from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { gps } from '../position/gps-state';
import { followCameraStep } from './follow-step';

// In milliseconds
const firstFrameTime = 16;
const longestFrameTime = 100;

/** In pixels for each frame. */
const leastProgress = 0.05;
/** The map can't centre the position, for instance at its northern edge. */
const mostFramesWithoutProgress = 12;

const restingCamera = () => ({
  frame: null as number | null,
  lastFrameAt: null as number | null,
  /** Catching up after a jump or a change of the mode. */
  isEngaged: false,
  lastDistance: Number.POSITIVE_INFINITY,
  idleFrames: 0,
  /** The first way to the position, put off while the map is held. */
  waitingEase: null as EaseToOptions | null,
});

const camera = moduleState(restingCamera);
const pressed = moduleState(() => ({ pointers: new Set<number>() }));

export function notePress({ type, pointerId, isPrimary }: PointerEvent): void {
  if (type === 'pointerdown') {
    if (isPrimary) pressed.pointers.clear(); // of those whose release was lost
    pressed.pointers.add(pointerId);
  } else if (pressed.pointers.delete(pointerId)) wakeCamera();
}

/** The user's position on the side of the date line where the map is. */
function positionNear(centre: LatLng): LatLng | null {
  return gps.ownPosition && unwrapLine([centre, gps.ownPosition.getLatLng()])[1];
}

const targetBearing = (): number | null => (gps.isHeadingUp ? gps.heading : null);

const isWanted = (): boolean =>
  gps.gpsMode !== 'off' && gps.ownPosition !== null && (gps.isFollowing || targetBearing() !== null);

/** Under a finger that drags or draws, and under a marker that is being placed, the map stays. */
export const isMapHeld = (): boolean => pressed.pointers.size > 0 || isMovingMarker();

export function wakeCamera(): void {
  if (camera.frame !== null || !currentMap() || !isWanted()) return;
  camera.lastFrameAt = null;
  camera.frame = requestAnimationFrame(runFrame);
}

/** Catches up from wherever the map is. */
export function engageCamera(): void {
  Object.assign(camera, { isEngaged: true, lastDistance: Number.POSITIVE_INFINITY, idleFrames: 0 });
  wakeCamera();
}

export function stopCamera(): void {
  if (camera.frame !== null) cancelAnimationFrame(camera.frame);
  Object.assign(camera, restingCamera());
}

/** Marks the moves whose end isn't where the position is by then. */
export const towardsPosition = { leadsToPosition: true };
export const leadsToPosition = (event: object): boolean => 'leadsToPosition' in event;

/** Glides to the position in one movement, from whose end the camera goes on. */
export function easeToPosition(options: EaseToOptions): void {
  const map = currentMap();
  const position = map && positionNear(map.getCenter());
  if (!position) return;
  map.easeTo({ center: [position.lng, position.lat], ...options }, towardsPosition);
  engageCamera();
}

/** As above, for what the user hasn't asked for at this moment. */
export function easeWhenFree(options: EaseToOptions): void {
  if (isMapHeld()) camera.waitingEase = options;
  else easeToPosition(options);
}

function runFrame(now: number): void {
  camera.frame = null;
  const map = currentMap();
  if (!map || !isWanted()) return;
  if (map.isMoving() || isMapHeld() || isViewBorrowed()) {
    // The end of the animation, of the gesture, of the press or of the loan wakes the camera again.
    Object.assign(camera, { lastFrameAt: null, lastDistance: Number.POSITIVE_INFINITY, idleFrames: 0 });
    return;
  }
  if (camera.waitingEase) {
    easeToPosition(camera.waitingEase);
    camera.waitingEase = null;
    return;
  }
  const frameTime = camera.lastFrameAt === null ? firstFrameTime : Math.min(now - camera.lastFrameAt, longestFrameTime);
  camera.lastFrameAt = now;
  const offset = gps.isFollowing ? offsetOfPosition(map) : null;
  if (offset && camera.isEngaged && isStuck(Math.hypot(offset.x, offset.y))) {
    Object.assign(camera, restingCamera());
    return;
  }
  const step = followCameraStep(offset, map.getBearing(), targetBearing(), frameTime, camera.isEngaged);
  camera.isEngaged = step.engaged;
  if (step.panPx || step.bearing !== null) moveMap(map, step.centreFraction, step.bearing);
  if (step.settled) camera.lastFrameAt = null;
  else camera.frame = requestAnimationFrame(runFrame);
}

/** From the middle of the map, in pixels. Asking the page for the map's size would lay it out anew with each frame. */
function offsetOfPosition(map: MapView): { x: number; y: number } | null {
  const centre = map.getCenter();
  const position = positionNear(centre);
  if (!position) return null;
  const [from, to] = [map.project(centre), map.project([position.lng, position.lat])];
  return { x: to.x - from.x, y: to.y - from.y };
}

function isStuck(distance: number): boolean {
  camera.idleFrames = camera.lastDistance - distance < leastProgress ? camera.idleFrames + 1 : 0;
  camera.lastDistance = distance;
  return camera.idleFrames >= mostFramesWithoutProgress;
}

const mercatorY = (lat: number): number => Math.asinh(Math.tan((lat * Math.PI) / 180));
const latitudeAt = (y: number): number => (Math.atan(Math.sinh(y)) * 180) / Math.PI;

/** The centre goes the fraction of the way to the position, straight on the map. */
function moveMap(map: MapView, fraction: number, bearing: number | null): void {
  const centre = map.getCenter();
  const position = fraction > 0 ? positionNear(centre) : null;
  const between = (from: number, to: number): number => from + (to - from) * fraction;
  map.jumpTo(
    {
      ...(position && {
        center: [
          between(centre.lng, position.lng),
          latitudeAt(between(mercatorY(centre.lat), mercatorY(position.lat))),
        ],
      }),
      ...(bearing !== null && { bearing }),
    },
    followMove,
  );
}

/** Whether the position is as good as in the middle of the map. */
export function isPositionCentred(map: MapView): boolean {
  const offset = offsetOfPosition(map);
  return offset !== null && followCameraStep(offset, 0, null, 0, false).panPx === null;
}
