/**
 * The direction that the user faces: from the device's orientation or, while walking without a compass, from the course
 * over ground. Raw readings jitter: they are smoothed, and only a change that can be seen is passed on.
 */
import { getMagneticDeclination } from '../../core/geo/declination';
import { normalizeDegrees } from '../../core/geo/great-circle';
import { moduleState } from '../../core/module-state';
import { oncePerFrame } from '../../core/timing';
import { currentMap } from '../../map/map-view';
import { type PositionFix, positionHeading, positionSpeed } from '../position/fixes';
import { gps, gpsChangeListeners, gpsOffListeners, positionListeners, shownFixAgeMs } from '../position/gps-state';
import { angleDelta } from './follow-step';
import { compassHeading, listenToOrientation } from './orientation';

/** The weight of a new reading, which settles after the first ones. */
const firstWeight = 0.4;
const lastWeight = 0.15;
const settlingSamples = 8;
/** In degrees. */
const smallestChange = 1.5;
/** In metres per second. Slower, the course is noise. */
const walkingSpeed = 0.5;
/** Milliseconds after which the user may have turned round. */
const longestSilence = 10_000;

const unknownHeading = {
  /** The device has a compass: its course then says nothing more about where the user looks. */
  hasCompass: false,
  vector: null as { sine: number; cosine: number } | null,
  samples: 0,
};

const state = moduleState(() => ({
  /** Ends the listening. Aborted: the user or the browser refused the compass. Null: nobody has asked for it. */
  listening: null as AbortController | null,
  ...unknownHeading,
  silence: undefined as ReturnType<typeof setTimeout> | undefined,
  /** From true to magnetic north, which is the one that compasses know. */
  declination: 0,
}));

/** No message ever: without a compass there is no heading but the course. */
export function startCompass(): void {
  if (state.listening && !state.listening.signal.aborted) return;
  const listening = new AbortController();
  Object.assign(state, unknownHeading, { listening });
  updateDeclination();
  const giveUp = (): void => listening.abort();
  listenToOrientation(takeReading, listening.signal).then((isAllowed) => isAllowed || giveUp(), giveUp);
}

function updateDeclination(): void {
  const place = gps.ownPosition?.getLatLng() ?? currentMap()?.getCenter();
  if (place) state.declination = getMagneticDeclination(place.lat, place.lng);
}

function takeReading(reading: DeviceOrientationEvent): void {
  const heading = compassHeading(reading);
  if (heading === null) return;
  state.hasCompass = true;
  publishCompassHeading(heading + state.declination);
}

export function stopCompass(): void {
  state.listening?.abort();
  state.listening = null;
  forgetHeading();
}

function forgetHeading(): void {
  clearTimeout(state.silence);
  Object.assign(state, unknownHeading);
  gps.heading = null;
  tellOfHeading();
}

/** Readings are averaged as directions: between 359° and 1° lies north. */
function smoothHeading(degrees: number): number {
  const angle = (degrees * Math.PI) / 180;
  const [sine, cosine] = [Math.sin(angle), Math.cos(angle)];
  if (state.vector) {
    const weight = firstWeight - (firstWeight - lastWeight) * (state.samples / settlingSamples);
    state.samples = Math.min(state.samples + 1, settlingSamples);
    state.vector.sine += weight * (sine - state.vector.sine);
    state.vector.cosine += weight * (cosine - state.vector.cosine);
  } else state.vector = { sine, cosine };
  return normalizeDegrees((Math.atan2(state.vector.sine, state.vector.cosine) * 180) / Math.PI);
}

const tellOfHeading = oncePerFrame(gpsChangeListeners.tell);

export function publishCompassHeading(sample: number): void {
  clearTimeout(state.silence);
  state.silence = setTimeout(forgetHeading, longestSilence);
  const heading = smoothHeading(sample);
  if (gps.heading !== null && Math.abs(angleDelta(gps.heading, heading)) < smallestChange) return;
  gps.heading = heading;
  tellOfHeading();
}

function takeCourse(fix: PositionFix): void {
  if (state.listening) updateDeclination();
  const course = positionHeading(fix);
  const isWalking = (positionSpeed(fix) ?? 0) > walkingSpeed && (shownFixAgeMs() ?? 0) < longestSilence;
  if (!state.hasCompass && course !== null && isWalking) publishCompassHeading(course);
}

/** Whoever starts locating wants to know the direction too. After a refusal, only a press asks again. */
function startWithWatch(): void {
  if (gps.locationWatch !== null && !state.listening) startCompass();
}

positionListeners.add(takeCourse);
gpsChangeListeners.add(startWithWatch);
gpsOffListeners.add(stopCompass);
