/** The menu that a right-click on the map opens in the desktop workspace: what can be done at that point. */
import { attempt, recordError } from '../../core/error-log';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { currentMap } from '../../map/map-view';
import { isMovingMarker } from '../../objects/marker/marker-move';
import { endAreaSelection } from '../../objects/store/item-hooks';
import { draw, html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { handleMenuKey } from '../../ui/menu-keys';
import { isDesktopLayout } from '../../ui/sheets';
import { hasMapAction, mapActionAt } from '../map-action-at';
import { menuEntries } from '../menu-entries';
import './context-menu.css';

/** `action` is one of `mapActionAt`. */
type MenuItem = { action: string; label: string; icon: string; column?: 1 | 2 };

/** An entry of a plugin. */
export type MapMenuExtra = { label: string; icon?: Element | TemplateResult; run(lat: number, lng: number): unknown };
/**
 * The answer is unknown because it comes from outside; `listExtras` looks at it before use.
 */
type ExtrasProvider = (lat: number, lng: number) => unknown;

const margin = 8; // pixels between the menu and the edge of the window
const pointerGap = 2;

const state = moduleState(() => ({
  /** Ends the open menu's listeners. */
  opened: null as AbortController | null,
  extras: null as ExtrasProvider | null,
}));

/** In two columns. */
const contextMenuSections = (): { heading?: string; items: MenuItem[] }[] => {
  // Labels and icons come from the shared menu entries; some labels are replaced below by shorter
  // ones. An item without a column goes into the first.
  const { pointinfo, distance, area, profile, marker, viewshed, line, photo, polygon } = menuEntries();
  return [
    { items: [{ action: 'pointinfo', ...pointinfo }] },
    {
      heading: translateText('Measure Here'),
      items: [
        { action: 'distance', ...distance },
        { action: 'area', ...area, column: 2 },
        { action: 'profile', ...profile, label: translateText('Profile') },
      ],
    },
    {
      heading: translateText('Add Object Here'),
      items: [
        { action: 'marker', ...marker },
        { action: 'viewshed', ...viewshed, column: 2 },
        { action: 'line', ...line },
        { action: 'photo', ...photo, label: translateText('Photo'), column: 2 },
        { action: 'polygon', ...polygon },
      ],
    },
  ];
};

/** The provider gets the latitude and longitude of the menu and answers a list of entries; null takes it away. */
export function setMapMenuExtras(provider: unknown): void {
  // Whatever isn't a function, not just null, takes the provider away.
  state.extras = typeof provider === 'function' ? (provider as ExtrasProvider) : null;
}

function listExtras({ lat, lng }: LatLng): MapMenuExtra[] {
  try {
    // Asked anew each time the menu is drawn, so the entries can depend on the point.
    const extras = state.extras?.(lat, lng);
    return Array.isArray(extras) ? extras : [];
  } catch (error) {
    // An error must not keep the menu from opening: it is recorded, and the menu comes without
    // these entries.
    recordError(error, 'map-menu-extras');
    return [];
  }
}

/** True when it opened. `x` and `y` are the pointer's place in the window, `text` the point in the user's format. */
export function openDesktopContextMenu(place: LatLng & { x: number; y: number; text?: string }): boolean {
  const menu = document.getElementById('dskCtx');
  const { lat, lng, x, y } = place;
  // Nothing has changed yet at this point, so a refused call leaves a menu that is already open as
  // it was.
  if (!menu || !isDesktopLayout() || isMovingMarker() || !Number.isFinite(lat) || !Number.isFinite(lng)) return false;
  // Ends the listeners of a menu that is still open; otherwise they would outlive their controller
  // and react to the new one.
  closeDesktopContextMenu();
  // Without a text, 46.5 and 8 are shown as "46.50000, 8.00000".
  draw(menu, menuContent(place, place.text || `${lat.toFixed(5)}, ${lng.toFixed(5)}`));
  menu.classList.add('open');
  // Only after `open` is set: a hidden menu has no size to measure.
  placeContextMenu(menu, x, y);
  state.opened = new AbortController();
  listenForClosing(menu, place, state.opened.signal);
  menu.focus({ preventScroll: true });
  return true;
}

export function closeDesktopContextMenu(): void {
  // The signal takes away all listeners of the open menu at once, the one on the map included.
  // Calling this with no menu open changes nothing.
  state.opened?.abort();
  state.opened = null;
  document.getElementById('dskCtx')?.classList.remove('open');
}

export function runContextAction(action: string, lat: number, lng: number): void {
  closeDesktopContextMenu();
  // Copying leaves a download selection in place; other actions end it.
  if (action !== 'copy') endAreaSelection({ lat, lng });
  void mapActionAt(action, lat, lng);
}

function menuContent(point: LatLng, text: string) {
  // Makes a click handler that keeps the point the menu was opened for.
  const run = (action: string) => () => runContextAction(action, point.lat, point.lng);
  const headButton = (label: string, glyph: string, onClick: () => void) => html`
    <button type="button" class="ui-icon-btn" role="menuitem" tabindex="-1" title=${label} aria-label=${label} @click=${onClick}>
      ${icon(glyph)}
    </button>
  `;
  const sections = contextMenuSections().map(({ heading, items }) => {
    // The last row used in each column. Under "Measure Here", distance gets row 1 of column 1,
    // area row 1 of column 2 and profile row 2 of column 1. Actions that aren't there are filtered
    // out before the counting, so without distance the profile moves up to row 1.
    const rows = { 1: 0, 2: 0 };
    const buttons = items
      .filter(({ action }) => hasMapAction(action))
      .map(({ action, label, icon: glyph, column = 1 }) =>
        menuButton({ label, glyph: icon(glyph), column, row: ++rows[column], action, onClick: run(action) }),
      );
    return menuSection(heading, buttons);
  });
  // Plugin entries fill the grid row by row: indexes 0, 1 and 2 go to row 1 column 1, row 1 column
  // 2 and row 2 column 1.
  const extras = listExtras(point).map((extra, index) =>
    menuButton({
      label: extra.label,
      glyph: extra.icon ?? nothing,
      column: (index % 2) + 1,
      row: Math.floor(index / 2) + 1,
      onClick: () => runExtra(extra, point),
    }),
  );
  return html`
    <div class="dsk-ctx-head">
      <span class="dsk-ctx-point">${text}</span>
      ${headButton(translateText('Copy coordinates'), 'cm_copy', run('copy'))}
      ${headButton(translateText('Close'), 'close', closeDesktopContextMenu)}
    </div>
    ${sections} ${menuSection(translateText('Plugins'), extras)}
  `;
}

/**
 * A section without buttons loses its heading, too, as "Plugins" does when there are no extras.
 */
const menuSection = (heading: string | undefined, buttons: unknown[]) =>
  buttons.length === 0
    ? nothing
    : html`
        ${heading ? html`<h3>${heading}</h3>` : nothing}
        <div class="dsk-ctx-grid">${buttons}</div>
      `;

/**
 * Rows and columns count from 1, as CSS grid lines do. Plugin entries have no `action`.
 */
type ButtonParts = {
  label: string;
  glyph: unknown;
  column: number;
  row: number;
  action?: string;
  onClick: () => void;
};

const menuButton = ({ label, glyph, column, row, action, onClick }: ButtonParts) => html`
  <button
    type="button"
    role="menuitem"
    tabindex="-1"
    data-act=${action ?? nothing}
    style="grid-area: ${row} / ${column}"
    @click=${onClick}
  >
    ${glyph}<span>${label}</span>
  </button>
`;

function runExtra(extra: MapMenuExtra, { lat, lng }: LatLng): void {
  closeDesktopContextMenu();
  endAreaSelection({ lat, lng });
  // Runs in a later task, when the menu is closed and the click has been dealt with. `attempt` is
  // around the call so that a failure of the plugin is handled there.
  setTimeout(() => void attempt('map-menu-extra', () => extra.run(lat, lng)));
}

/** Beside the pointer, on its other side where the window ends, and always inside the window. */
function placeContextMenu(menu: HTMLElement, x: number, y: number): void {
  const start = (pointer: number, size: number, room: number): string => {
    const after = pointer + pointerGap;
    // In a window 1000 wide, a menu of 200 at pointer 990 would start at 992 and end past 992, the
    // last place allowed. So it starts at 990 - 2 - 200 = 788.
    const fitting = after + size > room - margin ? pointer - pointerGap - size : after;
    // The outer `max` wins: in a window too small for the menu, its start stays visible and its
    // end is cut. A menu of 200 at pointer 100 in a room of 250 gives -102 and is moved to 8.
    return `${Math.round(Math.max(margin, Math.min(fitting, room - size - margin)))}px`;
  };
  menu.style.left = start(x, menu.offsetWidth, innerWidth);
  menu.style.top = start(y, menu.offsetHeight, innerHeight);
}

function listenForClosing(menu: HTMLElement, point: LatLng, signal: AbortSignal): void {
  const closeOutside = ({ target }: Event) => {
    if (!menu.contains(target as Node)) closeDesktopContextMenu();
  };
  // Before the page's own keys: Escape closes this menu and nothing else.
  document.addEventListener('keydown', (event) => handleMenuKey(event, menu, closeDesktopContextMenu), {
    signal,
    capture: true,
  });
  // In the capture phase, so that a press closes the menu even where the map or a control stops
  // the event.
  document.addEventListener('mousedown', closeOutside, { signal, capture: true });
  window.addEventListener('resize', closeDesktopContextMenu, { signal });
  closeWhenMapMoves(point, signal);
}

/**
 * The renderer also reports movements that change nothing, as when the map is woken. Zooming leaves the point under the
 * pointer in place, but no second one.
 */
function closeWhenMapMoves(point: LatLng, signal: AbortSignal): void {
  const map = currentMap();
  if (!map) return;
  // The second place is the map's top left corner. Both are kept with their pixels at opening, to
  // compare with later.
  const places = [point, map.unproject([0, 0])].map((place) => ({ place, start: map.project(place) }));
  const compare = () => {
    // A pixel of tolerance keeps rounding from closing the menu; one place that moved further is
    // enough.
    if (places.some(({ place, start }) => map.project(place).dist(start) > 1)) closeDesktopContextMenu();
  };
  map.on('move', compare);
  // The map's own events take no signal, so its listener is removed by hand when the menu closes.
  signal.addEventListener('abort', () => map.off('move', compare));
}
