/**
 * The panels and sheets of the page. One is open exactly when its element has the class `open`; no other record of it
 * is kept.
 *
 * The panel's markup says the rest: the layer behind it stands right before it, a button that opens it names it in
 * `aria-controls`, and `data-close` is the action that closes it. The Escape key leaves a panel open that says
 * `data-ignores-escape`: `always`, or in the `desktop` layout, where it stands beside the map.
 */
import { moduleState } from '../core/module-state';
import { fitWords } from './fit-words';
import { preloadAction, runPageAction } from './page-actions';
import './sheets.css';

const state = moduleState(() => ({
  /** What had the focus when a panel opened. */
  openers: new Map<Element, Element | null>(),
  /** What opens a panel when nothing lies over it any more. */
  opensNext: null as (() => unknown) | null,
}));

export const isDesktopLayout = (): boolean => document.documentElement.dataset.shell === 'desktop';

export const isPanelOpen = (id: string): boolean => document.getElementById(id)?.classList.contains('open') ?? false;

/** While true, the Escape key belongs to a dialog that asks something. */
export const isDialogOpen = (): boolean =>
  document.querySelector(':is(#qDlgBackdrop, #qChooserBackdrop, #qPluginDlgBackdrop, #qConsentBackdrop).open') !== null;

/** A panel beside the map may open late, when the user writes in a field of the page already. */
const isTyping = (): boolean => document.activeElement?.matches(':read-write:not([inert] *)') ?? false;

/** Opens or closes the element alone. The focus goes into a dialog that opens, and back when it closes. */
export function setPanelOpen(id: string, open: boolean): void {
  const panel = id ? document.getElementById(id) : null;
  if (!panel || panel.classList.contains('open') === open) return;
  const opener = document.activeElement;
  panel.classList.toggle('open', open);
  coverPage();
  if (!open) queueMicrotask(openNext); // when the dialog has done the rest, such as open again for another item
  if (!panel.matches('[role=dialog]')) return;
  if (open) {
    state.openers.set(panel, opener);
    if (!isTyping()) panel.focus({ preventScroll: true });
  } else if (panel.contains(opener) || opener === document.body) {
    const next = takeOpener(panel);
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }
}

const closedLayers = '.ct-sheet:not(.open), :is(.ct-backdrop, .ct-over-backdrop):not(.open, .show)';
const pageLayers = `:is(body, main, #addObjWrap) > :not(main, #addObjWrap, ${closedLayers})`;

/**
 * Takes the keys from all that lies below an open panel's backdrop. The layout decides what does, so this runs again
 * when it changes. A map that can be moved beside the panel keeps its keys.
 */
export function coverPage(): void {
  // All is read before anything changes: the browser would style the page anew for each layer.
  const layers = [...document.querySelectorAll<HTMLElement>(pageLayers)].map((element) => {
    const { zIndex, display, pointerEvents } = getComputedStyle(element);
    const isBackdrop = display !== 'none' && element.matches('.ct-backdrop, .ct-over-backdrop');
    return { element, height: Number(zIndex) || 0, isBackdrop, takesTaps: pointerEvents !== 'none' };
  });
  const backdrops = layers.filter(({ isBackdrop }) => isBackdrop);
  const covered = Math.max(0, ...backdrops.map(({ height }) => height));
  const isMapCovered = backdrops.some(({ takesTaps }) => takesTaps);
  for (const { element, height } of layers) element.inert = element.id === 'map3d' ? isMapCovered : height < covered;
}

/** A panel opened from another one, closed since, gives the focus to what had opened that one. */
function takeOpener(panel: Element): Element | null | undefined {
  const opener = state.openers.get(panel);
  state.openers.delete(panel);
  const holder = opener?.closest('[role=dialog]');
  return holder && !holder.classList.contains('open') ? takeOpener(holder) : opener;
}

/** The action's feature may still have to load: others open its panel as well. */
const closePanelByAction = (panel: HTMLElement, ...args: unknown[]): void =>
  void runPageAction(panel.dataset.close ?? '', ...args);

/** The panels of which one is open at a time, but for those that lie over them. */
const openSheets = () => [...document.querySelectorAll<HTMLElement>('[data-close].open:not(.ct-sheet--over)')];

/**
 * Runs the close action of every open sheet but the named one, so that no tool of a sheet stays armed. Cards at the right
 * of the desktop's map stay open beside a panel that docks at its left.
 */
export function closeOtherSheets(except?: string): void {
  const isDocking = isDesktopLayout() && document.getElementById(except ?? '')?.matches('[data-side-panel]');
  const isStaying = (panel: HTMLElement) => panel.id === except || (isDocking && panel.matches('[data-map-card]'));
  for (const panel of openSheets()) if (!isStaying(panel)) closePanelByAction(panel);
}

/** False when there was none to close. */
export function closeSheetsOnEscape(): boolean {
  const staying = isDesktopLayout() ? ['always', 'desktop'] : ['always'];
  const leaving = openSheets().filter(({ dataset }) => !staying.includes(dataset.ignoresEscape ?? ''));
  for (const panel of leaving) closePanelByAction(panel);
  return leaving.length > 0;
}

function setPanelAndFollowersOpen(id: string, open: boolean): void {
  const panel = document.getElementById(id);
  if (open) preloadAction(panel?.dataset.close); // another feature may have opened it
  const backdrop = panel?.previousElementSibling;
  if (backdrop?.matches('.ct-backdrop, .ct-over-backdrop')) {
    for (const name of ['open', 'show']) backdrop.classList.toggle(name, open); // others look for the one or the other
  }
  for (const button of document.querySelectorAll(`[aria-controls="${id}"]`)) {
    button.classList.toggle('active', open);
    button.setAttribute('aria-expanded', String(open));
  }
  setPanelOpen(id, open);
  if (open && panel) fitWords(panel);
}

/** Opens a panel with the layer behind it and marks its button, after the other sheets have closed. */
export function openPanel(id: string): void {
  closeOtherSheets(id);
  setPanelAndFollowersOpen(id, true);
}

/** Opens a panel over the others, which stay open below it. */
export const openPanelOver = (id: string): void => setPanelAndFollowersOpen(id, true);

export const closePanel = (id: string): void => setPanelAndFollowersOpen(id, false);

/** For what the user can ask for from above a sheet that lies over the panels: `open` runs when that has closed. */
export function openWhenUncovered(open: () => unknown): void {
  state.opensNext = open;
  openNext();
}

function openNext(): void {
  if (document.querySelector('.ct-sheet--over.open')) return;
  const open = state.opensNext;
  state.opensNext = null;
  open?.();
}

/** Closes the topmost of the sheets that lie over a panel, without what was changed in it; false when there is none. */
export function leaveSheetOver(): boolean {
  const sheet = [...document.querySelectorAll<HTMLElement>('.ct-sheet--over.open')].at(-1);
  if (sheet) closePanelByAction(sheet, true);
  return sheet !== undefined;
}

export const togglePanel = (id: string): void => (isPanelOpen(id) ? closePanel(id) : openPanel(id));

/** Hides the menu of a point on the map. */
export const hideContextMenu = (): void => setPanelOpen('contextMenu', false);
