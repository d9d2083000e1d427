/** The profile of a measured line. */
import { formatDistance } from '../../core/geo/distances';
import { formatElevation } from '../../core/geo/elevations';
import { lineLength } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { draw, html, nothing } from '../../ui/markup';
import { loadedAction } from '../../ui/page-actions';
import { closePanel, openPanel } from '../../ui/sheets';
import { fillElevationGaps } from '../elevation/elevation-lookup';
import { drawProfileChart } from './profile-chart';
import { lookupAlong } from './profile-lookup';
import { leaveOutLostPoints, makeProfile, missingShare, type Profile } from './profile-path';
import { missingNote } from './profile-texts';
import './profile.css';

/**
 * That makes 99 steps: a line of 11.12 km is read about every 112 m.
 */
const sampleCount = 100;
const dismissMeasure = loadedAction('dismissMeasure');
const texts = { distance: formatDistance, elevation: formatElevation };

/**
 * `lookup` belongs to the latest request, `profile` is what the listeners on the canvas redraw,
 * and `resizing` also tells that those listeners are in place.
 */
const state = moduleState(() => ({
  lookup: null as AbortController | null,
  profile: null as Profile | null,
  resizing: null as ResizeObserver | null,
}));

/**
 * Empties the panel and opens it at once, then fills it when the heights arrive. Whatever stops it
 * on the way is told in place of the figures, with the chart still hidden.
 */
export async function showMeasureProfile(line: LatLng[]): Promise<void> {
  state.lookup?.abort();
  state.lookup = new AbortController();
  // Kept apart from the state, which holds another controller as soon as a newer call starts; the
  // check after the wait must ask about this one.
  const { signal } = state.lookup;
  showProfile(null);
  showStats(translateText('Fetching elevation data…'));
  openPanel('profileModal');

  const points = leaveOutLostPoints(line);
  const total = lineLength(points);
  // Written this way round so that NaN is turned down as well.
  if (!(total > 0)) {
    showStats(translateText('Line too short for a profile'));
    return;
  }
  const { elevations, isAnswered } = await lookupAlong(points, sampleCount, signal);
  // By now another line may have been asked for or the panel closed, and a late answer must not
  // draw over that.
  if (signal.aborted) return;
  if (elevations.filter((elevation) => elevation !== null).length < 2) {
    showStats(whyUnknown(isAnswered));
    return;
  }
  const profile = makeProfile(joinGaps(elevations), total);
  // The share is taken from the heights as they were looked up. After joining, the gaps in the
  // middle would no longer count as missing.
  showStats(html`${missingNote(missingShare(elevations))} ${statsLine(profile)}`);
  showProfile(profile);
}

function whyUnknown(isAnswered: boolean): string {
  if (!isOnline()) return translateText('Elevation data unavailable offline — download this area first to cache it.');
  return isAnswered
    ? translateText('No elevation data covers this area.')
    : translateText('Could not load elevation data — check your connection and try again.');
}

/** Unknown ends stay unknown: they are no level ground. */
function joinGaps(elevations: readonly (number | null)[]): (number | null)[] {
  const isKnown = (elevation: number | null): boolean => elevation !== null;
  // For null, 100, null, 300, null these are 1 and 3: the entry between them keeps its filled
  // height, the outer two become null again. With nothing known both are -1, and every entry ends
  // up null.
  const [first, last] = [elevations.findIndex(isKnown), elevations.findLastIndex(isKnown)];
  return fillElevationGaps(elevations).map((elevation, index) => (index < first || index > last ? null : elevation));
}

/** The measured line goes with it. */
export function closeProfileModal(): void {
  state.lookup?.abort();
  closePanel('profileModal');
  dismissMeasure();
}

const showStats = (content: string | ReturnType<typeof statsLine>): void => draw('profileStats', html`${content}`);

const statsLine = ({ total, min, max, gain, loss }: Profile) => html`
  <span>${translateText('Dist:')} <b>${formatDistance(total)}</b></span>
  <span>${translateText('Min:')} <b>${formatElevation(min)}</b></span>
  <span>${translateText('Max:')} <b>${formatElevation(max)}</b></span>
  <span class="profile-gain">▲ ${formatElevation(gain)}</span>
  <span class="profile-loss">▼ ${formatElevation(loss)}</span>
`;

/** Null empties the chart. */
function showProfile(profile: Profile | null): void {
  state.profile = profile;
  const canvas = document.getElementById('profileCanvas') as HTMLCanvasElement;
  // Comes before the drawing, which measures the canvas: a hidden one has no width.
  canvas.hidden = profile === null;
  draw('profileHover', nothing);
  if (!profile) return;
  drawProfileChart(canvas, profile, texts);
  // The canvas gets its listeners once. The handler for pointerleave is a new function on each
  // run, so without this check another would be added for every profile shown.
  if (state.resizing) return;
  state.resizing = new ResizeObserver(() => state.profile && drawProfileChart(canvas, state.profile, texts));
  state.resizing.observe(canvas);
  // A tap may come without any movement, so pointerdown marks a sample too.
  for (const event of ['pointerdown', 'pointermove'] as const) canvas.addEventListener(event, followPointer);
  canvas.addEventListener('pointerleave', () => {
    draw('profileHover', nothing);
    if (state.profile) drawProfileChart(canvas, state.profile, texts);
  });
}

function followPointer({ offsetX, currentTarget }: PointerEvent): void {
  const { profile } = state;
  if (!profile) return;
  // Draws the whole chart again, which removes the previous mark. The index is null only without a
  // pointer, so the 0 is there for the type.
  const index = drawProfileChart(currentTarget as HTMLCanvasElement, profile, texts, offsetX) ?? 0;
  const text = translateText('Dist: {formatDist}  |  Elev: {elevFmt}', {
    formatDist: formatDistance(profile.distances[index]),
    elevFmt: formatElevation(profile.elevations[index]),
  });
  draw('profileHover', html`${text}`);
}
