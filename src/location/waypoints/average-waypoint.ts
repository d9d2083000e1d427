/** A marker at the mean of many positions, for a point that matters: the device lies still over it for a while. */

import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { formatDate } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { currentMap } from '../../map/map-view';
import { closeAddMenu } from '../../objects/drawing/tools-sheet';
import { openObjectEditor } from '../../objects/editor/edit-dialog';
import { newItemLook } from '../../objects/store/object-kinds';
import { openDialogBox } from '../../ui/dialogs';
import { draw, html } from '../../ui/markup';
import {
  classifyLocationError,
  isValidPosition,
  type LocationProblemReason,
  type PositionFix,
  positionAccuracy,
  positionTimestamp,
} from '../position/fixes';
import { showLocationProblem } from '../position/location-problem';
import { watchPositionAnySource } from '../position/position-watch';
import './average-waypoint.css';

/**
 * A position that takeFix has let through, in degrees. The accuracy is in metres, and stays null
 * when the fix gave none.
 */
type Sample = LatLng & { accuracy: number | null };

/** `accuracy` is null when no sample had one. */
export function averageSamples(samples: readonly Sample[]): LatLng & { accuracy: number | null } {
  // An empty list would give 0 / 0, which is NaN, so both callers in this module check for samples
  // first.
  const mean = (values: number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length;
  // Longitudes are made continuous before they are averaged: 179.9 and -179.7 count as 179.9 and
  // 180.3, and their mean of 180.1 is brought back to -179.9 below. A plain mean would be 0.1, on
  // the other side of the world.
  const points = unwrapLine(samples);
  const lng = mean(points.map((point) => point.lng));
  // One known accuracy is enough for an estimate. The mean is divided by the root of the count, as
  // for independent errors: 4 m and 6 m give 5 / √2, about 3.5 m.
  const isKnown = samples.some(({ accuracy }) => accuracy !== null);
  return {
    lat: mean(points.map((point) => point.lat)),
    lng: lng - 360 * Math.round(lng / 360), // samples on both sides of the date line may count on over it
    accuracy: isKnown ? mean(samples.map(({ accuracy }) => accuracy ?? 0)) / Math.sqrt(samples.length) : null,
  };
}

/**
 * The least zoom for looking at the new point. A map that is already closer keeps its own.
 */
const pointZoom = 16;

/**
 * Waits for the dialog to end, averages the collected list and hands the result to the object
 * editor as a marker. After a cancel neither the map nor the editor is touched.
 */
export async function startAverageWaypoint(): Promise<void> {
  closeAddMenu();
  const samples = await collectSamples();
  if (!samples?.length) return;
  const { lat, lng, accuracy } = averageSamples(samples);
  const latlng = { lat, lng };
  const map = currentMap();
  map?.setView(latlng, Math.max(map.getZoom(), pointZoom)); // first: the editor then moves the pin out from under itself
  openObjectEditor({
    type: 'marker',
    latlng,
    name: `Survey WP ${formatDate(Date.now(), { timeStyle: 'short' })}`,
    desc: describeAverage(samples.length, accuracy),
    ...newItemLook('marker'),
  });
}

function describeAverage(n: number, accuracy: number | null): string {
  if (accuracy === null) return translatePlural('Averaged from {n} GPS fix', 'Averaged from {n} GPS fixes', n);
  return translatePlural('Averaged from {n} GPS fix · est. ±{v2} m', 'Averaged from {n} GPS fixes · est. ±{v2} m', n, {
    v2: accuracy.toFixed(1),
  });
}

/** Collects positions in a dialog until the user saves them; null when cancelled. */
async function collectSamples(): Promise<Sample[] | null> {
  // Filled in place: the view reads this same array at every redraw, and the caller receives it on
  // saving.
  const samples: Sample[] = [];
  // The means to redraw and to close exist only once the dialog builds its content, so both start
  // as functions that do nothing and are replaced there.
  let redraw = (): void => {};
  let cancel = (): void => {};
  const answer = openDialogBox<boolean>('averageBackdrop', false, (close, box) => {
    redraw = () => draw(box, averageView(samples, close));
    cancel = () => close(false);
    box.classList.add('q-pop');
    return averageView(samples, close);
  });
  // Not before the dialog is there: a question about the permission belongs in front of it.
  const stop = watchSamples((sample) => {
    samples.push(sample);
    redraw();
  }, cancel);
  // The two buttons and a refusal settle the same promise, so the watch is stopped in one place
  // for all of them.
  const isSaved = await answer;
  stop();
  return isSaved ? samples : null;
}

/** Returns what ends it. `onRefusal` means that no positions will come; the user knows why. */
function watchSamples(onSample: (sample: Sample) => void, onRefusal: () => void): () => void {
  /** A position that isn't newer was known before. */
  let latest = Date.now();
  // Keeps a refusal that arrives after the dialog has ended from opening a sheet about it.
  let isOver = false;
  const takeFix = (fix: PositionFix): void => {
    const time = positionTimestamp(fix);
    // Strictly later, so that a fix delivered twice with the same time counts once.
    const isNew = time > latest;
    latest = time;
    if (!isNew || !isValidPosition(fix)) return;
    const { latitude, longitude } = fix.coords;
    onSample({ lat: latitude, lng: longitude, accuracy: positionAccuracy(fix) });
  };
  const refuse = (reason: LocationProblemReason): void => {
    if (isOver) return;
    void showLocationProblem(reason);
    onRefusal();
  };
  const takeError = (error: unknown): void => {
    const reason = classifyLocationError(error);
    // Other problems, such as a timeout, leave the dialog open, and a later fix can still count.
    if (reason === 'denied' || reason === 'disabled') refuse(reason);
  };
  const options = { enableHighAccuracy: true, maximumAge: 0, timeout: 120_000 };
  const watching = watchPositionAnySource(takeFix, takeError, options);
  // Here the watch didn't begin at all, so whatever the reason, no position can follow and the
  // dialog closes.
  watching.catch((error) => refuse(classifyLocationError(error)));
  return () => {
    isOver = true;
    // The watch may still be starting when the dialog ends. Chained to the promise, the stop then
    // takes effect as soon as there is something to stop.
    watching.then(
      (watch) => watch.stop(),
      () => {}, // it never began
    );
  };
}

/**
 * Builds the whole content anew from the samples, so the figures can't drift from the list. Saving
 * stays disabled until the first sample, and a missing accuracy shows as a dash.
 */
function averageView(samples: readonly Sample[], close: (isSaved: boolean) => void) {
  const average = samples.length > 0 ? averageSamples(samples) : null;
  const advice = translateText('Hold the device still over the point. Accuracy improves as samples accumulate.');
  return html`
    <h2 class="q-dlg-title">${translateText('Average GPS waypoint')}</h2>
    <p class="q-dlg-msg">${advice}</p>
    <dl class="q-pop-figures">
      <div>
        <dd id="_avgCount">${samples.length}</dd>
        <dt>${translateText('samples')}</dt>
      </div>
      <div>
        <dd id="_avgAcc">${average?.accuracy ? `${average.accuracy.toFixed(1)} m` : '–'}</dd>
        <dt>${translateText('est. ± accuracy')}</dt>
      </div>
    </dl>
    <p id="_avgPos" class="q-pop-position">
      ${average ? `${average.lat.toFixed(6)}, ${average.lng.toFixed(6)}` : translateText('Acquiring GPS…')}
    </p>
    <div class="q-dlg-btns">
      <button type="button" id="_avgCancel" class="q-dlg-btn" @click=${() => close(false)}>
        ${translateText('Cancel')}
      </button>
      <button
        type="button"
        id="_avgSave"
        class="q-dlg-btn primary"
        data-act="ok"
        ?disabled=${samples.length === 0}
        @click=${() => close(true)}
      >
        ${translateText('Save waypoint')}
      </button>
    </div>
  `;
}
