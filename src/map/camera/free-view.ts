/** The part of the map that no panel covers. What a panel is about belongs into its middle. */
import { toLatLng } from '../../core/geo/geo-helpers';
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng, PointInput } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { currentMap, getMapContainerSize, projectToScreen } from '../map-view';
import { type BorrowedView, borrowView, passingMove } from './borrowed-view';

type Edge = 'top' | 'bottom' | 'left' | 'right';

/** A panel that takes more of the map leaves no view to speak of. */
const mostCovered = 0.85;

const state = moduleState(() => ({
  watching: null as AbortController | null,
  /** As the user had it before the first of the panels that followed each other. */
  view: null as BorrowedView | null,
  borrower: null as { view: BorrowedView | null; panel: HTMLElement } | null,
}));

/** `panel` is what the view was borrowed for. */
export function noteBorrower(view: BorrowedView | null, panel: HTMLElement): void {
  state.borrower = { view, panel };
}

/** The panel for which the map was moved last, until it is moved otherwise. */
export const borrowingPanel = (): HTMLElement | null =>
  state.borrower?.view?.isBorrowed() ? state.borrower.panel : null;

const openPanels = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.ct-sheet.open')];

/** How far the panels reach into the map from each edge, in pixels, once they have slid in. */
export function coveredEdges(panels = openPanels()): Record<Edge, number> {
  const covered = { top: 0, bottom: 0, left: 0, right: 0 };
  const map = currentMap()?.getContainer().getBoundingClientRect();
  if (!map) return covered;
  for (const { offsetLeft, offsetTop, offsetWidth, offsetHeight } of panels) {
    const reaches: [edge: Edge, pixels: number, most: number][] = [
      ['bottom', map.bottom - offsetTop, map.height],
      ['left', offsetLeft + offsetWidth - map.left, map.width],
      ['right', map.right - offsetLeft, map.width],
      ['top', offsetTop + offsetHeight - map.top, map.height],
    ];
    // The edge beside which it leaves most of the map free
    const [edge, pixels, most] = reaches.reduce((least, reach) =>
      reach[1] / reach[2] < least[1] / least[2] ? reach : least,
    );
    if (pixels < most * mostCovered) covered[edge] = Math.max(covered[edge], pixels);
  }
  return covered;
}

export function isInFreeView(point: PointInput, panels = openPanels()): boolean {
  const map = currentMap();
  if (!map) return false;
  const { top, bottom, left, right } = coveredEdges(panels);
  const size = getMapContainerSize(map);
  const { x, y } = projectToScreen(map, unwrapLine([map.getCenter(), toLatLng(point)])[1]);
  return x >= left && x <= size.x - right && y >= top && y <= size.y - bottom;
}

export function centreInFreeView(
  point: PointInput,
  options: { zoom?: number; animate?: boolean } = {},
  mark: object = {},
): void {
  const { top, bottom, left, right } = coveredEdges();
  const { lat, lng } = toLatLng(point);
  const map = currentMap();
  const bars = map?.getPadding().bottom ?? 0; // the offset counts from the middle above them
  const y = (top - Math.max(bottom, bars) + bars) / 2;
  map?.easeTo({ ...options, center: [lng, lat], offset: [(left - right) / 2, y] }, mark);
}

/**
 * Eases the point there, and again when the panel grows or the keyboard comes, until the map is moved otherwise. When the
 * panel closes, the map goes back.
 */
export function keepInFreeView(point: LatLng, panelId: string): void {
  state.watching?.abort();
  const panel = document.getElementById(panelId);
  if (!state.view?.isBorrowed()) state.view = borrowView();
  const { view } = state;
  if (!panel || !view) return;
  noteBorrower(view, panel);
  const watching = new AbortController();
  const centre = (): void => {
    if (view.isBorrowed()) centreInFreeView(point, {}, passingMove);
    else watching.abort();
  };
  const resizing = new ResizeObserver(centre); // which also answers at once
  resizing.observe(panel);
  visualViewport?.addEventListener('resize', centre, { signal: watching.signal });
  // It answers after the present task: a panel that opens in place of this one takes the view over.
  const closing = new MutationObserver(() => {
    if (panel.classList.contains('open')) return;
    watching.abort();
    view.giveBack(point);
  });
  closing.observe(panel, { attributeFilter: ['class'] });
  watching.signal.addEventListener('abort', () => {
    resizing.disconnect();
    closing.disconnect();
  });
  state.watching = watching;
}
