/** The print panel: what the sheet shows, and its outline on the map, which follows each change and each move. */

import { formatNumber } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { shownMapTitle } from '../../core/settings/map-title';
import { oncePerFrame } from '../../core/timing';
import { transientLayers } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { leaveDrawingTool } from '../../objects/drawing/tool-control';
import { draw, html } from '../../ui/markup';
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { showToast, showToastWhile } from '../../ui/toasts';
import { renderMapSheet, sheetGeometry } from './map-sheet';
import { setPeek } from './panel-peek';
import { buildImagesPdf } from './pdf';
import { isPrinting, runPrintJob, saveSheet, sheetFileName, tellOfGaps } from './print-job';
import { changePrintSettings, type PrintSettings, printSettings } from './print-settings';
import { encodePage } from './raster';
import type { SheetGeometry } from './sheet-geometry';
import { drawSheetOutline, removeSheetOutline, returnToOwnZoom, showWholeSheet } from './sheet-outline';
import './print-panel.css';

const panelId = 'printPanel';
const jpegQuality = 0.92;
const milesPerMetre = 0.000621371;

const state = moduleState(() => ({ following: undefined as { unsubscribe(): void } | undefined }));

/**
 * The cast hides null, so the element must be in the page before this is called.
 */
const element = <Kind extends HTMLElement>(id: string) => document.getElementById(id) as Kind;

const titleField = () => element<HTMLInputElement>('pr_title');

/**
 * The panel is opened before the first refresh, which does nothing while it is closed. Opening it
 * again keeps the listener that is already there, so a move never draws the outline twice through
 * this path.
 */
export async function openPrintPanel(): Promise<void> {
  if (!(await leaveDrawingTool())) return; // the map beside the panel is moved, not drawn on
  titleField().value = printSettings().title || shownMapTitle();
  openPanel(panelId);
  setPeek(true);
  refreshPrintPreview();
  state.following ??= currentMap()?.on('move', refreshPrintPreview);
  showSheetSoon();
}

/** A panel beside the map that this one has closed still narrows the map until the next frame. */
const showSheetSoon = oncePerFrame(() => isPanelOpen(panelId) && showSheetOnMap());

/**
 * With `fit` the sheet takes its resolution from the map's own zoom, so there is no other zoom to
 * go to.
 */
export function showSheetOnMap(): void {
  const geometry = currentGeometry();
  if (geometry && printSettings().scale !== 'fit') showWholeSheet(geometry);
}

export const printToPDF = openPrintPanel;

/**
 * The panel is closed and the listener dropped before the zoom goes back; a move that this causes
 * then can't bring back the outline that was just removed.
 */
export function closePrintPanel(): void {
  closePanel(panelId);
  state.following?.unsubscribe();
  state.following = undefined;
  removeSheetOutline();
  returnToOwnZoom();
}

/** For the panel's controls. */
export function changePrintSetting(name: keyof PrintSettings, value: string | boolean): void {
  // Digits become a number for these two names: '24000' is stored as 24000, while 'fit' and
  // 'custom' stay words. A typed denominator, under the name `custom`, stays text even if it is
  // all digits, since scaleDenominator strips it as a string.
  const isNumber = typeof value === 'string' && /^\d+$/.test(value) && (name === 'scale' || name === 'dpi');
  changePrintSettings({ [name]: isNumber ? Number(value) : value });
  // Before the refresh, which reads the map's zoom for a `fit` sheet.
  if (value === 'fit') returnToOwnZoom();
  refreshPrintPreview();
  // For other names the outline and the readout are renewed, but the map stays where it is.
  if (['paper', 'orient', 'scale', 'custom'].includes(name)) showSheetOnMap();
}

/**
 * Worked out anew from the settings and the view at each call, so nothing has to be kept in step.
 * Undefined as long as there is no map.
 */
function currentGeometry(): SheetGeometry | undefined {
  const map = currentMap();
  if (!map) return undefined;
  const { lat, lng } = map.getCenter();
  return sheetGeometry(printSettings(), { center: { lat, lng }, zoom: map.getZoom() });
}

/**
 * Runs at each move of the map, and may be called with the panel closed, where it must leave the
 * map without an outline.
 */
function refreshPrintPreview(): void {
  const geometry = isPanelOpen(panelId) && currentGeometry();
  if (!geometry) return;
  drawSheetOutline(geometry);
  showReadout(geometry);
  const { orient, scale } = printSettings();
  for (const button of document.querySelectorAll<HTMLElement>(`#${panelId} [data-orient]`)) {
    button.setAttribute('aria-pressed', String(button.dataset.orient === orient));
  }
  element('pr_scaleCustomRow').hidden = scale !== 'custom';
}

// Added once, when the module loads, and not taken out when the panel closes, unlike the listener
// for moves.
transientLayers.add(refreshPrintPreview);

/**
 * `dpi` is what the sheet will really have, `chosen` what the user asked for. If 200 was chosen
 * and the geometry has 152, the note about the lowered value follows the pixels.
 */
function showReadout({ D, dpi, groundW_m, groundH_m, mapW_px, mapH_px }: SheetGeometry): void {
  const { dpi: chosen, paper, orient } = printSettings();
  const lowered = translateText('(lowered from {chosen} to fit this device)', { chosen });
  const paperName = element<HTMLSelectElement>('pr_paper').querySelector(`[value=${paper}]`)?.textContent;
  const orientation = document.querySelector(`#${panelId} [data-orient=${orient}]`)?.textContent?.trim();
  const rows = [
    [
      translateText('Ground coverage'),
      `${formatDistance(groundW_m)} × ${formatDistance(groundH_m)}  (${formatMiles(groundW_m)} × ${formatMiles(groundH_m)})`,
    ],
    [
      translateText('Output raster'),
      `${formatNumber(mapW_px)} × ${formatNumber(mapH_px)} px @ ${dpi} DPI${dpi < chosen ? ` ${lowered}` : ''}`,
    ],
    [translateText('Sheet'), `${paperName} ${orientation}`],
  ];
  draw(
    element('pr_readout'),
    html`
      <p class="print-scale">1:${formatNumber(D)}</p>
      <dl>${rows.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>
    `,
  );
}

/**
 * In an English locale 850.4 gives "850 m", 4816 gives "4.82 km" and 12,345 gives "12.3 km": about
 * three digits that count, at whatever size.
 */
function formatDistance(metres: number): string {
  if (metres < 1000) return `${Math.round(metres)} m`;
  const digits = metres < 10_000 ? 2 : 1;
  return `${formatNumber(metres / 1000, { minimumFractionDigits: digits, maximumFractionDigits: digits })} km`;
}

const formatMiles = (metres: number): string =>
  `${formatNumber(metres * milesPerMetre, { minimumFractionDigits: 2, maximumFractionDigits: 2 })} mi`;

/** The panel's "Export PDF". */
export async function _printExport(): Promise<void> {
  // Taken once, at the click: the map may be moved during the export without changing the sheet.
  const geometry = currentGeometry();
  // Checked here as well as in runPrintJob, so that the button and its label stay untouched while
  // another print runs.
  if (!geometry || isPrinting()) return;
  const button = element<HTMLButtonElement>('pr_export');
  const label = button.querySelector('span:last-child') as HTMLElement;
  const usualLabel = label.textContent;
  // Has to be read before the button is disabled, as that can take the focus away.
  const hadFocus = document.activeElement === button;
  const message = translateText('Rendering sheet…');
  button.disabled = true;
  label.textContent = message;
  const exportNow = () =>
    exportSheet(geometry, { ...printSettings(), title: titleField().value }, () => {
      label.textContent = translateText('Writing PDF…');
    });
  // A failure is reported inside runPrintJob and comes back as undefined, so the lines after this
  // restore the button in that case too.
  await runPrintJob(() => showToastWhile(message, exportNow)); // the panel may be closed meanwhile
  button.disabled = false;
  label.textContent = usualLabel;
  // If the user has moved on to another control meanwhile, the focus stays there.
  if (hadFocus && document.activeElement === document.body) button.focus(); // a disabled button loses it
}

/**
 * Draws, encodes, then saves. An error at any step goes up to runPrintJob, which tells the user.
 */
async function exportSheet(geometry: SheetGeometry, choices: PrintSettings, onDrawn: () => void): Promise<void> {
  const { page, ...gaps } = await renderMapSheet(geometry, choices);
  onDrawn();
  const { paperW: width, paperH: height, D } = geometry;
  // The paper is in inches here; encodePage turns it into points and empties the canvas, so `page`
  // is of no use afterwards.
  const pdf = buildImagesPdf([await encodePage(page, { width, height }, jpegQuality)]);
  const name = sheetFileName(choices.title || 'map', `_1-${D}`);
  // After a dismissed share sheet nothing was saved, so neither the success nor the gaps are
  // announced.
  if (!(await saveSheet(pdf, name, translateText('Save or share map sheet')))) return;
  showToast(translateText('Map sheet exported (1:{value})', { value: formatNumber(D) }), 4000);
  tellOfGaps([gaps]);
}
