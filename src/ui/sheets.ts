/**
 * The panels and sheets of the page. One is open exactly when its element has the class `open`; no other record of it
 * is kept.
 */
import { moduleState } from '../core/module-state';
import { findPageAction, runPageAction } from './page-actions';
import './sheets.css';

/** The sheets that close each other, each with the page action that closes it. */
export const sheetClosers: readonly [panel: string, closeAction: string][] = [
  ['drawer', 'closeDrawer'],
  ['searchOverlay', 'closeSearch'],
  ['addObjMenu', 'closeAddMenu'],
  ['layersPanel', 'closeLayersPanel'],
  ['objPanel', 'closeObjPanel'],
  ['measurePanel', 'closeMeasure'],
  ['mapDataPanel', 'closeMapDataPanel'],
  ['savedMapsPanel', 'closeSavedMapsPanel'],
  ['gearPanel', 'closeGearPanel'],
  ['pluginsPanel', 'closePluginsPanel'],
  ['teamPanel', 'closeTeamPanel'],
  ['teamSyncPanel', 'closeTeamSyncPanel'],
  ['teamChatPanel', 'closeTeamChatPanel'],
  ['markerDetailSheet', 'closeMarkerDetail'],
  ['printPanel', 'closePrintPanel'],
  ['settingsModal', 'closeSettings'],
];

/** What follows a panel: the layer behind it, and its button in the navigation bar. */
const followers = new Map<string, { backdrop: string; backdropClass?: string; button?: string }>([
  ['drawer', { backdrop: 'drawerOverlay', button: 'btnMenu' }],
  ['searchOverlay', { backdrop: 'searchBackdrop', button: 'btnSearch' }],
  ['addObjMenu', { backdrop: 'addObjBackdrop', button: 'btnAdd' }],
  ['layersPanel', { backdrop: 'layersPanelBackdrop', button: 'btnLayers' }],
  ['objPanel', { backdrop: 'objPanelBackdrop', button: 'btnObjects' }],
  ['measurePanel', { backdrop: 'measureBackdrop', button: 'btnMeasure' }],
  ['mapDataPanel', { backdrop: 'mapDataBackdrop' }],
  ['dlCatalogSheet', { backdrop: 'dlCatalogBackdrop' }],
  ['savedMapsPanel', { backdrop: 'savedMapsBackdrop' }],
  ['gearPanel', { backdrop: 'gearPanelBackdrop' }],
  ['pluginsPanel', { backdrop: 'pluginsPanelBackdrop' }],
  ['teamPanel', { backdrop: 'teamPanelBackdrop' }],
  ['teamSyncPanel', { backdrop: 'teamSyncBackdrop' }],
  ['teamChatPanel', { backdrop: 'teamChatBackdrop' }],
  ['markerDetailSheet', { backdrop: 'markerDetailBackdrop', backdropClass: 'show' }],
  ['regionDownloadModal', { backdrop: 'regionDownloadBackdrop' }],
  ['terrainRegionModal', { backdrop: 'terrainRegionBackdrop' }],
  ['settingsModal', { backdrop: 'settingsBackdrop' }],
  ['editDialog', { backdrop: 'editBackdrop', backdropClass: 'show' }],
  ['editStyleDialog', { backdrop: 'editStyleBackdrop', backdropClass: 'show' }],
]);

/** What had the focus when a panel opened. */
const state = moduleState(() => ({ openers: new Map<Element, Element | null>() }));

export const isDesktopLayout = (): boolean => document.documentElement.dataset.shell === 'desktop';

export const isPanelOpen = (id: string): boolean => document.getElementById(id)?.classList.contains('open') ?? false;

/** Opens or closes the element alone. The focus goes into a dialog that opens, and back when it closes. */
export function setPanelOpen(id: string, open: boolean): void {
  const panel = id ? document.getElementById(id) : null;
  if (!panel || panel.classList.contains('open') === open) return;
  const opener = document.activeElement;
  panel.classList.toggle('open', open);
  coverPage();
  if (!panel.matches('[role=dialog]')) return;
  if (open) {
    state.openers.set(panel, opener);
    panel.focus({ preventScroll: true });
  } else if (panel.contains(opener) || opener === document.body) {
    const next = takeOpener(panel);
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }
}

/**
 * Takes the keys from all that lies below an open panel's backdrop. The layout decides what does, so this runs again
 * when it changes. A map that can be moved beside the panel keeps its keys.
 */
export function coverPage(): void {
  const layers = [...document.querySelectorAll<HTMLElement>(':is(body, main, #addObjWrap) > :not(main, #addObjWrap)')];
  const heightOf = (layer: Element): number => Number(getComputedStyle(layer).zIndex) || 0;
  const backdrops = layers.filter(
    (layer) =>
      layer.matches(':is(.ct-backdrop, .ct-over-backdrop):is(.open, .show)') &&
      getComputedStyle(layer).display !== 'none',
  );
  const covered = Math.max(0, ...backdrops.map(heightOf));
  const isMapCovered = backdrops.some((backdrop) => getComputedStyle(backdrop).pointerEvents !== 'none');
  for (const layer of layers) layer.inert = layer.id === 'map3d' ? isMapCovered : heightOf(layer) < covered;
}

/** A panel opened from another one, closed since, gives the focus to what had opened that one. */
function takeOpener(panel: Element): Element | null | undefined {
  const opener = state.openers.get(panel);
  state.openers.delete(panel);
  const holder = opener?.closest('[role=dialog]');
  return holder && !holder.classList.contains('open') ? takeOpener(holder) : opener;
}

/** Runs the close action of every open sheet except the named one, so that no tool of a sheet stays armed. */
export function closeOtherSheets(except?: string): void {
  for (const [panel, closeAction] of sheetClosers) {
    if (panel !== except && isPanelOpen(panel) && findPageAction(closeAction)) void runPageAction(closeAction);
  }
}

function setPanelAndFollowersOpen(id: string, open: boolean): void {
  const { backdrop, backdropClass = 'open', button } = followers.get(id) ?? {};
  document.getElementById(backdrop ?? '')?.classList.toggle(backdropClass, open);
  const tab = document.getElementById(button ?? '');
  tab?.classList.toggle('active', open);
  tab?.setAttribute('aria-expanded', String(open));
  setPanelOpen(id, open);
}

/** Opens a panel with the layer behind it and marks its button, after the other sheets have closed. */
export function openPanel(id: string): void {
  closeOtherSheets(id);
  setPanelAndFollowersOpen(id, true);
}

/** Opens a panel over the others, which stay open below it. */
export const openPanelOver = (id: string): void => setPanelAndFollowersOpen(id, true);

export const closePanel = (id: string): void => setPanelAndFollowersOpen(id, false);

/** Closes a sheet that lies over a panel; false when none does. */
export function leaveSheetOver(): boolean {
  const sheet = document.querySelector('.ct-sheet--over.open');
  if (sheet) closePanel(sheet.id);
  return sheet !== null;
}

export const togglePanel = (id: string): void => (isPanelOpen(id) ? closePanel(id) : openPanel(id));

/** Hides the menu of a point on the map. */
export const hideContextMenu = (): void => setPanelOpen('contextMenu', false);
