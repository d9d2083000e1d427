/**
 * Finds a place by its name or coordinates. The field and its results stand in the search sheet, or wherever the layout
 * has moved them.
 */
import { recordError } from '../../core/error-log';
import { parseCoordinateText } from '../../core/geo/coordinate-parse';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { wait } from '../../core/timing';
import { centreInFreeView } from '../../map/camera/free-view';
import { currentMap } from '../../map/map-view';
import { leaveDrawingTool } from '../../objects/drawing/tool-control';
import { openObjectEditor } from '../../objects/editor/edit-dialog';
import { defaultObjectColor } from '../../objects/store/item-colors';
import { draw, html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { closePanel, isDesktopLayout, isPanelOpen, togglePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { openDirectionsTo } from './directions';
import { findPlaces, type Place } from './geocoder';
import { addRecentSearch, readRecentSearches } from './recent-searches';
import './place-search.css';

const typingPause = 400; // ms
const placeZoom = 13;

const state = moduleState(() => ({
  /** The search that runs or waits. */
  search: new AbortController(),
  /** What the geocoder is looking for. */
  asked: '',
  /** Enter was pressed for what is shown. */
  isEntered: false,
}));

const searchField = () => document.getElementById('searchInput') as HTMLInputElement;

/** Its late answer must not replace what is shown by then. */
function endSearch(): AbortSignal {
  state.search.abort();
  state.search = new AbortController();
  state.asked = '';
  state.isEntered = false;
  return state.search.signal;
}

function showResults(content: TemplateResult | typeof nothing): void {
  const list = document.getElementById('searchResults');
  if (!list) return;
  draw(list, content);
  list.hidden = content === nothing;
}

const showMessage = (text: string): void => showResults(html`<p class="search-message" role="status">${text}</p>`);

function hideResults(): void {
  endSearch();
  showResults(nothing);
}

// Results

function placeRow(place: Place, label: TemplateResult) {
  const { name, lat, lng } = place;
  const button = (glyph: string, text: string, run: (event: Event) => unknown) => html`
    <button type="button" class="ui-icon-btn" aria-label=${text} title=${text} @click=${run}>${icon(glyph, 15)}</button>
  `;
  return html`
    <div class="search-result">
      <button type="button" class="ui-row" @click=${() => gotoResult(lat, lng, name)}>
        ${icon('marker')}<span class="ui-row-text">${label}</span>
      </button>
      ${button('send', translateText('Directions'), (event) => openDirectionsTo(lat, lng, name, event))}
      ${button('star', translateText('Save as marker'), (event) => saveSearchResult(lat, lng, name, event))}
    </div>
  `;
}

/** The place's own name stands out from the district and country after it. */
function placeLabel(name: string) {
  const [, ownName, rest] = /^([^,]*\p{Letter}[^,]*)(,.*)$/su.exec(name) ?? [];
  return ownName ? html`${ownName}<span class="search-dim">${rest}</span>` : html`${name}`;
}

/** False when the text is no coordinate. */
export function showCoordinateResult(text: string): boolean {
  const point = parseCoordinateText(text);
  if (!point) return false;
  endSearch();
  const { lat, lng, kind, swapped } = point;
  const name = `${lat.toFixed(5)}, ${lng.toFixed(5)}`;
  const kindLabel = `${kind}${swapped ? ' · read as lon,lat' : ''}`;
  showResults(placeRow({ name, lat, lng }, html`Go to ${name}<span class="search-dim"> · ${kindLabel}</span>`));
  return true;
}

/** Asks the geocoder, after the pause. A search for something else ends. */
export async function searchPlaces(text: string, pause = 0): Promise<void> {
  if (text === state.asked) return;
  const signal = endSearch();
  if (pause > 0) await wait(pause);
  if (signal.aborted) return;
  state.asked = text;
  showMessage(translateText('Searching…'));
  try {
    const places = await findPlaces(text, signal);
    if (signal.aborted) return;
    if (places.length === 0) showMessage(translateText('No results found'));
    else showResults(html`${places.map((place) => placeRow(place, placeLabel(place.name)))}`);
  } catch {
    // Having no network is no fault, and the user is told.
    const reason = isOnline()
      ? translateText('The place search doesn’t answer. Try again in a while.')
      : translateText('Search unavailable offline');
    if (!signal.aborted) showMessage(reason);
  }
  if (!signal.aborted) state.asked = '';
}

/** Hides the list when there are none. */
export function showRecentSearches(): void {
  // An entered field asks for them, but while the search still loads the user has typed on.
  if (searchField().value.trim().length > 1) return;
  hideResults();
  const entries = readRecentSearches();
  if (entries.length === 0) return;
  showResults(html`
    <h3 class="ui-section-title">${translateText('Recent')}</h3>
    ${entries
      .filter(({ lat, lng }) => Number.isFinite(lat) && Number.isFinite(lng))
      .map(
        ({ name, lat, lng }) => html`
          <button type="button" class="ui-row" @click=${() => gotoResult(lat, lng, name)}>
            ${icon('point_info')}<span class="ui-row-text">${placeLabel(name)}</span>
          </button>
        `,
      )}
  `);
}

// What the user does

export function toggleSearch(): void {
  if (!isDesktopLayout()) togglePanel('searchOverlay');
  if (!isDesktopLayout() && !isPanelOpen('searchOverlay')) return;
  const field = searchField();
  field.focus({ preventScroll: true });
  field.select();
  if (!field.value.trim()) showRecentSearches();
}

export const closeSearch = (): void => closePanel('searchOverlay');

export function clearSearch(): void {
  searchField().value = '';
  hideResults();
}

export function onSearchInput(): void {
  const text = searchField().value.trim();
  if (text.length < 2) showRecentSearches();
  else if (!showCoordinateResult(text)) void searchPlaces(text, typingPause);
}

export function doSearch(): void {
  const text = searchField().value.trim();
  if (text && !showCoordinateResult(text)) void searchPlaces(text);
}

/** The first Enter searches, the next one takes what was found if it is only one place. */
function enterSearch(): void {
  const places = document.querySelectorAll<HTMLElement>('#searchResults > .search-result > .ui-row');
  if (state.isEntered && places.length === 1) {
    places[0].click();
    return;
  }
  doSearch();
  state.isEntered = true;
}

/** The keys of the field, wherever it stands. */
export function onSearchKey(event: KeyboardEvent): void {
  if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
  if (event.key === 'Enter') {
    if (!event.repeat) enterSearch();
  } else {
    if (isDesktopLayout() && !searchField().value) return; // the key is for the page
    clearSearch();
    closeSearch();
  }
  event.preventDefault();
}

function takePlace(lat: number, lng: number, label: string, zoom: number): void {
  hideResults();
  addRecentSearch(label, lat, lng);
  closeSearch();
  centreInFreeView({ lat, lng }, { zoom, animate: false });
}

export function gotoResult(lat: number, lng: number, label: string): void {
  searchField().value = label;
  takePlace(lat, lng, label, placeZoom);
}

export async function saveSearchResult(lat: number, lng: number, label: string, event?: Event): Promise<void> {
  event?.stopPropagation();
  try {
    if (!(await leaveDrawingTool())) return;
    takePlace(lat, lng, label, Math.max(currentMap()?.getZoom() ?? 0, placeZoom));
    const parts = label.split(',', 2).map((part) => part.trim());
    const name = [...parts.join(', ')].slice(0, 60).join('');
    openObjectEditor({ type: 'marker', latlng: { lat, lng }, color: defaultObjectColor, name });
  } catch (error) {
    recordError(error, 'save-search-result');
    showToast(translateText('Could not create marker'), { type: 'error' });
  }
}
