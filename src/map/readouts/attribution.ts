/** The credits of the map on show. Google's depend on the view, and are asked for after each move. */

import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { pageAction } from '../../ui/page-actions';
import { hasGoogleCopyright, setGoogleCopyright } from '../basemaps/google-copyright';
import { attributionShortName, baseAttributionText, currentBaseKey } from '../basemaps/layer-catalogue';
import { getGoogleTilesKey } from '../keyed/provider-keys';
import { isTransient } from '../keyed/provider-requests';
import { type GoogleMapType, keyedBasemaps } from '../keyed/provider-table';
import { currentMap } from '../map-view';
import { mapCredits } from './map-credits';

type Timer = ReturnType<typeof setTimeout>;

/**
 * At most one redraw and one wait for Google are pending at a time. The controller belongs to the
 * latest request, so that the next one can abort it.
 */
const state = moduleState(() => ({
  drawTimer: undefined as Timer | undefined,
  googleTimer: undefined as Timer | undefined,
  googleRequest: undefined as AbortController | undefined,
}));

/** The corner of the map that holds its readouts. */
export const readoutCorner = (): HTMLElement | null =>
  currentMap()?.getContainer().querySelector<HTMLElement>('.maplibregl-ctrl-bottom-left') ?? null;

/**
 * Can be called as often as needed: it reuses the button, keeps it last in the corner and hides it
 * when there is no text.
 */
export function renderAttributionButton(): void {
  const corner = readoutCorner();
  if (!corner) return;
  const button = corner.querySelector<HTMLButtonElement>('#mapAttrib') ?? makeButton();
  if (corner.lastElementChild !== button) corner.append(button);
  const text = attributionShortName(baseAttributionText());
  // Both parts count. A new button is empty but visible, so with an empty text it must still go on
  // to be hidden.
  if (button.textContent === text && button.hidden === !text) return;
  button.textContent = text;
  button.title = text && `© ${text}`;
  button.hidden = !text;
}

function makeButton(): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.id = 'mapAttrib';
  button.className = 'maplibregl-ctrl quarl-attrib';
  button.addEventListener('click', () => void showCredits());
  return button;
}

const showAlert = pageAction<[message: string, options: { title: string; link?: string }]>('qAlert');

/** Whole: the button has room for one name only. */
async function showCredits(): Promise<void> {
  const { names, link } = mapCredits();
  if (names.length > 0) await showAlert(names.join('\n'), { title: translateText('Map data'), link });
}

/** A style that loads reports many changes in a row. */
export function scheduleAttributionRefresh(): void {
  // The first change starts the timer and later ones join it, so a steady stream can't put the
  // drawing off. It is cleared before drawing, which lets the next change start another.
  state.drawTimer ??= setTimeout(() => {
    state.drawTimer = undefined;
    renderAttributionButton();
  }, 250);
}

/**
 * Each call restarts the wait of 700 ms, so a row of moves leads to one request after the last.
 * For other basemaps a fetched credit is removed, if there is one.
 */
export function refreshGoogleAttribution(): void {
  clearTimeout(state.googleTimer);
  const baseKey = currentBaseKey();
  const source = keyedBasemaps.get(baseKey)?.source;
  if (source && 'google' in source) {
    state.googleTimer = setTimeout(() => void fetchGoogleAttribution(baseKey, source.google), 700);
  } else if (hasGoogleCopyright()) {
    setGoogleCopyright('', '');
    scheduleAttributionRefresh();
  }
}

async function fetchGoogleAttribution(baseKey: string, type: GoogleMapType): Promise<void> {
  const map = currentMap();
  // Map, basemap and key may have changed during the wait, so they are looked at again.
  if (!map || currentBaseKey() !== baseKey || !getGoogleTilesKey()) return;
  state.googleRequest?.abort();
  const request = new AbortController();
  state.googleRequest = request;
  // Loaded when first needed, and ahead of the try, because the catch hands the module on for its
  // error classes.
  const google = await import('../keyed/google-tiles');
  try {
    // Read after the import, so that the box and the zoom describe the view at the time of asking.
    const bounds = map.getBounds();
    const box = {
      north: bounds.getNorth(),
      south: bounds.getSouth(),
      east: bounds.getEast(),
      west: bounds.getWest(),
    };
    const text = await google.fetchGoogleViewportCopyright(type, box, map.getZoom(), request.signal);
    // Two ways to be out of date: a newer request has aborted this one, or the basemap was
    // changed, which aborts nothing.
    if (request.signal.aborted || currentBaseKey() !== baseKey) return;
    setGoogleCopyright(text, baseKey);
    renderAttributionButton();
  } catch (error) {
    // A request that was replaced fails by design and isn't reported.
    if (!request.signal.aborted) reportFailure(error, google);
  }
}

/**
 * Key problems and passing failures are noted in the same way as those of Google's tiles. Only the
 * rest goes to the error log, as a warning.
 */
function reportFailure(error: unknown, google: typeof import('../keyed/google-tiles')): void {
  const isKeyProblem = error instanceof google.GoogleKeyMissingError || error instanceof google.GoogleKeyRejectedError;
  if (isKeyProblem || isTransient(error)) google.noteGoogleTileFailure(error);
  else recordError(error, 'google-copyright', 'warn');
}
