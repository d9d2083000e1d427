/** The details of a line or track: how the ground rises and falls along it, and how long it takes. */
import { formatElevationBoth } from '../../core/geo/elevations';
import { lineLength } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import type { ProfiledLine } from '../../objects/store/item-hooks';
import { draw, html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { closePanel, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { lookupAlong } from './profile-lookup';
import { estimateHikingHours, leaveOutLostPoints, makeProfile, missingShare, type Profile } from './profile-path';
import { formatDistanceBoth, formatDuration, formatHours, formatTrackTime, missingNote } from './profile-texts';
import './profile.css';

/**
 * An odd number puts a sample exactly in the middle: index 48 of 96 steps.
 */
const sampleCount = 97;

type Times = Pick<ProfiledLine, 'startedAt' | 'endedAt'>;

const state = moduleState(() => ({ lookup: null as AbortController | null }));

/**
 * What remains after the points and the name is passed on as the times.
 */
export const showElevationProfile = ({ points, name, ...times }: ProfiledLine): Promise<void> =>
  showLineProfileSheet(points, name, times);

/**
 * Shows the sheet with a loading message first, then replaces its body with the profile or with
 * the reason why there is none. A line without a length gets a toast instead, and the sheet isn't
 * opened.
 */
export async function showLineProfileSheet(line: LatLng[], name: string, times: Times): Promise<void> {
  const points = leaveOutLostPoints(line);
  const total = lineLength(points);
  if (!(total > 0)) {
    showToast(translateText('Line too short for a profile'), { type: 'warn' });
    return;
  }
  // Follows the length check, so a line that is turned down leaves an open sheet and its lookup
  // alone.
  state.lookup?.abort();
  state.lookup = new AbortController();
  const { signal } = state.lookup;
  // Draws the header anew along with the body, so the name stays above each message.
  const show = (body: TemplateResult): void => draw('profileSheet', sheetContent(name, body));
  show(message(translateText('Loading elevation…')));
  openPanel('profileSheet');

  const { elevations, isAnswered } = await lookupAlong(points, sampleCount, signal);
  // Aborted by a newer line or by closing the sheet; either way this answer no longer belongs on
  // the screen.
  if (signal.aborted) return;
  // Gaps aren't filled here. Unknown samples drop out while the others keep their distances, so
  // the chart draws a straight line from one side of a gap to the other.
  const profile = makeProfile(elevations, total);
  if (profile.elevations.length >= 2) {
    // A single unknown sample is enough to drop the time estimate, because gain and loss then
    // leave out part of the ground.
    const missing = missingShare(elevations);
    show(html`
      ${profileSvgChart(profile)} ${missingNote(missing)} ${profileStatsRow(profile, missing === 0)}
      ${profileTimesRow(times)}
    `);
  } else if (isOnline() && isAnswered) {
    show(message(translateText('No elevation data covers this area.')));
  } else {
    show(message(translateText('Elevation data needs a connection.'), translateText('Connect and try again.')));
  }
}

export function closeProfileSheet(): void {
  state.lookup?.abort();
  closePanel('profileSheet');
}

const sheetContent = (name: string, body: TemplateResult) => html`
  <header class="ct-sheet-header">
    <h2 id="profileSheetTitle" class="ct-sheet-title">${translateText('Details · {name}', { name })}</h2>
    <button
      type="button"
      class="ui-icon-btn ct-sheet-close"
      aria-label=${translateText('Close')}
      @click=${closeProfileSheet}
    >
      ${icon('close')}
    </button>
  </header>
  <div class="ct-sheet-body">${body}</div>
`;

/**
 * Each text gets a span of its own; the status role lets screen readers announce the message when
 * it changes.
 */
const message = (...lines: string[]) =>
  html`<p class="profile-message" role="status">${lines.map((line) => html`<span>${line}</span>`)}</p>`;

function profileSvgChart({ distances, elevations, total, min, max }: Profile) {
  // Fits the view box of 520 by 150: x runs from 2 to 518, so the middle of the line is at 260.
  const x = (distance: number): string => (2 + (distance / total) * 516).toFixed(1);
  // SVG counts downwards: the highest point is at 8, the lowest at 148. On level ground the
  // divisor becomes 1 and the line lies at 148.
  const y = (elevation: number): string => (8 + (1 - (elevation - min) / (max - min || 1)) * 140).toFixed(1);
  const line = distances.map((distance, index) => `${x(distance)},${y(elevations[index])}`).join(' L');
  // Closes under the last known sample rather than at the full length, so an unknown end isn't
  // shaded.
  const area = `M${x(distances[0])},148 L${line} L${x(distances.at(-1) ?? total)},148 Z`;
  return html`
    <svg class="profile-chart" viewBox="0 0 520 150" preserveAspectRatio="none" aria-hidden="true">
      <path class="profile-area" d=${area} />
      <path class="profile-line" d="M${line}" vector-effect="non-scaling-stroke" />
    </svg>
  `;
}

function profileStatsRow({ total, gain, loss, min, max }: Profile, isWhole: boolean) {
  // 11.12 km with 200 m up and 200 m down count as 15.12 km, which at 4 km/h take 3.78 hours, or 3
  // h 47 min.
  const time = isWhole ? formatHours(estimateHikingHours(total, gain, loss)) : '—';
  const cells = [
    { label: 'Distance', value: formatDistanceBoth(total) },
    { label: 'Gain', value: `↑ ${formatElevationBoth(gain)}`, kind: 'profile-gain' },
    { label: 'Loss', value: `↓ ${formatElevationBoth(loss)}`, kind: 'profile-loss' },
    { label: 'Min', value: formatElevationBoth(min) },
    { label: 'Max', value: formatElevationBoth(max) },
    { label: 'Est. time', value: time },
  ];
  return html`<dl class="profile-facts">${cells.map(fact)}</dl>`;
}

function profileTimesRow({ startedAt, endedAt }: Times) {
  const [start, finish] = [formatTrackTime(startedAt), formatTrackTime(endedAt)];
  if (!start && !finish) return nothing;
  // Both times have passed as numbers by now. A finish before the start gives null, and the total
  // is then left out while both times still show.
  const duration = start && finish ? formatDuration(Number(endedAt) - Number(startedAt)) : null;
  const cells = [
    { label: translateText('Start'), value: start ?? '—' },
    { label: translateText('Finish'), value: finish ?? '—' },
    ...(duration ? [{ label: translateText('Total time'), value: duration }] : []),
  ];
  return html`<dl class="profile-facts profile-times">${cells.map(fact)}</dl>`;
}

const fact = ({ label, value, kind = '' }: { label: string; value: string; kind?: string }) =>
  html`<div class=${kind}><dt>${label}</dt><dd>${value}</dd></div>`;
