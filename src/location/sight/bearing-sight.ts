/** The bearing sight: a large compass to aim with, whose azimuth becomes a line on the map. It needs no network. */
import { cardinal16 } from '../../core/geo/angles';
import { getMagneticDeclination } from '../../core/geo/declination';
import { formatDistance } from '../../core/geo/distances';
import { normalizeDegrees } from '../../core/geo/great-circle';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { wrapPoint } from '../../map/input/map-click';
import { currentMap } from '../../map/map-view';
import { draw } from '../../ui/markup';
import { closePanel, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { compassHeading, listenToOrientation } from '../follow/orientation';
import { askLineLength, type Origin, openBearingLine, ownOrigin } from './bearing-line';
import { compassCard } from './compass-card';
import './bearing-sight.css';

const headingWeight = 0.18;
const tiltWeight = 0.2;
const radians = Math.PI / 180;

const state = moduleState(() => ({
  /** Ends the listening and drawing. Null while the sheet is closed. */
  running: null as AbortController | null,
  /** The smoothed direction: sines and cosines have no seam at north. */
  vector: null as { sine: number; cosine: number } | null,
  /** Above or below level, in degrees. */
  incline: 0,
  declination: 0,
  hint: '',
}));

/** For as long as the page is open. */
const choice = moduleState(() => ({ isMagnetic: true }));

export const bearingToMils = (bearing: number): number => Math.round((bearing * 6400) / 360);

export const formatBearing3 = (bearing: number): string =>
  String(Math.round(normalizeDegrees(bearing)) % 360).padStart(3, '0');

function bearingToolOrigin(): (Origin & { label: 'GPS' | 'Map' }) | null {
  const own = ownOrigin();
  if (own) return { ...own, label: 'GPS' };
  const centre = currentMap()?.getCenter();
  return centre ? { point: wrapPoint(centre), label: 'Map' } : null;
}

const signed = (angle: number): string => `${angle >= 0 ? '+' : '-'}${Math.abs(angle).toFixed(1)}`;

function write(id: string, text: string): void {
  const field = document.getElementById(id);
  if (field && field.textContent !== text) field.textContent = text;
}

// Opening and closing

export function openBearingTool(): void {
  closeBearingTool();
  const running = new AbortController();
  const origin = bearingToolOrigin();
  Object.assign(state, {
    running,
    vector: null,
    incline: 0,
    declination: origin ? getMagneticDeclination(origin.point.lat, origin.point.lng) : 0,
    hint: translateText('Acquiring compass — move the device in a figure-8'),
  });
  write('bhOrigin', origin?.label ?? '–');
  write('bhDecl', `${signed(state.declination)}°`);
  for (const id of ['bhCardinal', 'bhMils', 'bhTrue', 'bhMag', 'bhIncline']) write(id, '–');
  draw('bhCard', compassCard);
  listenToCompass(running.signal);
  openPanel('bearingHud');
  const drawFrame = (): void => {
    if (running.signal.aborted) return;
    renderBearingHud();
    requestAnimationFrame(drawFrame);
  };
  drawFrame();
}

export function closeBearingTool(): void {
  if (!state.running) return;
  state.running.abort();
  state.running = null;
  closePanel('bearingHud');
}

function listenToCompass(signal: AbortSignal): void {
  listenToOrientation(takeReading, signal).then(
    (isAllowed) => {
      if (!isAllowed && !signal.aborted) state.hint = translateText('Compass permission denied');
    },
    // It wasn't asked in a press, since this feature had still to load: the next one asks.
    () => window.addEventListener('click', () => listenToCompass(signal), { capture: true, once: true, signal }),
  );
}

// Readings

function takeReading(reading: DeviceOrientationEvent): void {
  const { beta, gamma } = reading;
  const heading = compassHeading(reading);
  if (heading !== null) {
    const azimuth = (heading + state.declination) * radians; // compasses know magnetic north only
    const [sine, cosine] = [Math.sin(azimuth), Math.cos(azimuth)];
    const before = state.vector ?? { sine, cosine };
    state.vector = {
      sine: before.sine + headingWeight * (sine - before.sine),
      cosine: before.cosine + headingWeight * (cosine - before.cosine),
    };
  }
  if (typeof beta !== 'number') return;
  // Where the back of the device points, above or below level; held upright and level, beta - 90.
  const incline = Math.asin(-Math.cos(beta * radians) * Math.cos((gamma ?? 0) * radians)) / radians;
  state.incline += tiltWeight * (incline - state.incline);
}

/** The azimuth from true and from magnetic north; null until the compass has answered. */
function readAzimuth(): { trueNorth: number; magnetic: number } | null {
  if (!state.vector) return null;
  const trueNorth = normalizeDegrees(Math.atan2(state.vector.sine, state.vector.cosine) / radians);
  return { trueNorth, magnetic: normalizeDegrees(trueNorth - state.declination) };
}

export const bhToggleUnit = (): void => {
  choice.isMagnetic = !choice.isMagnetic;
};

export function renderBearingHud(): void {
  write('bhUnit', choice.isMagnetic ? 'MAG' : 'TRUE');
  const azimuth = readAzimuth();
  write('bhSub', azimuth ? '' : state.hint);
  if (!azimuth) {
    write('bhPrimary', '---');
    return;
  }
  const shown = choice.isMagnetic ? azimuth.magnetic : azimuth.trueNorth;
  const card = document.getElementById('bhCard');
  if (card) card.style.rotate = `${-shown.toFixed(1)}deg`;
  write('bhPrimary', formatBearing3(shown));
  write('bhCardinal', cardinal16(shown));
  write('bhMils', `${bearingToMils(shown)} mil`);
  write('bhTrue', `${formatBearing3(azimuth.trueNorth)}°`);
  write('bhMag', `${formatBearing3(azimuth.magnetic)}°`);
  const incline = Math.round(state.incline);
  write('bhIncline', `${incline >= 0 ? '+' : '−'}${Math.abs(incline)}°`);
}

// The line

/** The azimuth of the press counts, however long the user thinks about the length. */
export async function bhShoot(): Promise<void> {
  const azimuth = readAzimuth();
  const origin = bearingToolOrigin();
  if (!azimuth || !origin) {
    showToast(state.hint, { type: 'warn' });
    return;
  }
  const length = await askLineLength(
    translateText('How long should the bearing line be?'),
    translateText('Shoot azimuth'),
  );
  if (length === null) return;
  const desc = translateText(
    'Sighted with the bearing tool from {_bhOriginLabel}.\nMagnetic: {v}°\nTrue: {v2}°\nDeclination: {v3}°\nLength: {formatDist}',
    {
      _bhOriginLabel: origin.label,
      v: azimuth.magnetic.toFixed(1),
      v2: azimuth.trueNorth.toFixed(1),
      v3: signed(state.declination),
      formatDist: formatDistance(length),
    },
  );
  closeBearingTool();
  const name = `Azimuth ${Math.round(azimuth.magnetic) % 360}° MAG`;
  openBearingLine({ from: origin, bearing: azimuth.trueNorth, length, name, desc });
}
