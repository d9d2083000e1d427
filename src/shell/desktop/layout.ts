/** Decides between the phone's layout and the desktop workspace, and changes from one to the other. */
import { host } from '../../core/host';
import { onLocaleChange } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import * as hooks from '../../map/map-hooks';
import { renderObjectsList } from '../../objects/list/objects-list';
import { fitWords } from '../../ui/fit-words';
import { coverPage, isDesktopLayout } from '../../ui/sheets';
import { closeDesktopContextMenu } from './context-menu';
import { desktopKeyHandler } from './desktop-keys';
import { closeFlyout } from './flyout';
import { drawRail, railOrder } from './rail';
import { initSearchBox } from './search-box';
import { enforceOneSidePanel, watchSidePanels } from './side-panels';
import { drawToolbar } from './toolbar';
import { hideTooltip, installTooltips } from './tooltips';
import { drawViewBar } from './view-bar';
import './workspace.css';

/** As in `public/head/layout.js`, which decides before the first paint. */
const desktopQuery = '(pointer: fine) and (min-width: 1024px)';

/** Elements of the phone's layout that the workspace shows elsewhere. */
const moves: [element: string, place: string][] = [
  ['mapRotateBtn', 'dskCompass'],
  ['locateBtn', 'dskGpsGroup'],
  ['gpsActionsWrap', 'dskGpsGroup'],
  ['weatherBox', 'dskTopLeft'],
  ['coordBox', 'dskTopRight'],
  ['searchInput', 'dskSearchProxy'],
  ['searchResults', 'dskSearchDrop'],
];

const state = moduleState(() => ({
  isInstalled: false,
  /** For each moved element, the mark that keeps its place. */
  moved: new Map<HTMLElement, Comment>(),
}));

/** On a later call, the layout is judged again. */
export function initDesktopShell(): void {
  const query = matchMedia(desktopQuery);
  const evaluate = (): void => setDesktopLayout(query.matches && host().kind !== 'android');
  if (!state.isInstalled) install(query, evaluate);
  evaluate();
}

function install(query: MediaQueryList, evaluate: () => void): void {
  state.isInstalled = true;
  initSearchBox();
  for (const [id, side] of [
    ['dskRail', 'right'],
    ['dskToolbar', 'left'],
  ] as const) {
    const bar = document.getElementById(id);
    if (bar) installTooltips(bar, side);
  }
  document.addEventListener('keydown', desktopKeyHandler);
  query.addEventListener('change', evaluate); // the width, or a laptop folded into a tablet
  addEventListener('resize', fitLabels); // also sent when the density has changed
  onLocaleChange(refreshDesktopState);
  watchSidePanels(refreshDesktopState);
}

/** Draws what depends on the open panel, the tool in use, the view and the language. */
export function refreshDesktopState(): void {
  enforceOneSidePanel(railOrder);
  if (!isDesktopLayout()) return;
  drawRail();
  drawToolbar();
  drawViewBar();
  fitLabels();
}

function setDesktopLayout(isDesktop: boolean): void {
  const isBuilt = state.moved.size > 0;
  if (isDesktop === isBuilt && isDesktop === isDesktopLayout()) return;
  document.documentElement.dataset.shell = isDesktop ? 'desktop' : 'mobile';
  hideTooltip();
  closeFlyout();
  closeDesktopContextMenu();
  refreshDesktopState();
  keepFocus(isDesktop ? moveIn : moveBack);
  coverPage();
  renderObjectsList(); // its advice names the tools' place
}

function moveIn(): void {
  for (const [id, place] of moves) {
    const element = document.getElementById(id);
    if (!element) continue;
    const mark = document.createComment(id);
    element.replaceWith(mark);
    document.getElementById(place)?.append(element);
    state.moved.set(element, mark);
  }
}

function moveBack(): void {
  for (const [element, mark] of state.moved) mark.replaceWith(element);
  state.moved.clear();
}

/** An element that is moved loses the focus, and a field its selection. */
function keepFocus(move: () => void): void {
  const focused = document.activeElement;
  const { selectionStart, selectionEnd } = focused instanceof HTMLInputElement ? focused : {};
  move();
  if (!(focused instanceof HTMLElement) || focused === document.activeElement) return;
  focused.focus({ preventScroll: true });
  if (focused instanceof HTMLInputElement) focused.setSelectionRange(selectionStart ?? null, selectionEnd ?? null);
}

function fitLabels(): void {
  for (const bar of document.querySelectorAll('#dskRail, #dskToolbar')) fitWords(bar);
}

hooks.refreshDesktopState.connect(refreshDesktopState);
