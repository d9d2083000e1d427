/** What a tap on a marker, clue or waypoint shows: where it is, its photo and note, and what can be done with it. */

import { formatBytes } from '../../core/format-bytes';
import { formatClock } from '../../core/format-clock';
import type { LatLng } from '../../core/geo/lat-lng';
import { formatDate } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { oncePerFrame } from '../../core/timing';
import { keepInFreeView } from '../../map/camera/free-view';
import { copyText } from '../../ui/copy-text';
import { draw, html, icon, nothing } from '../../ui/markup';
import { closePanel, isDesktopLayout, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { openObjectEditor } from '../editor/edit-dialog';
import { deleteObject } from '../store/deletion';
import { normalizeHexColor } from '../store/item-colors';
import { navigateToPoint, openDirectionsTo, showPointInfo } from '../store/item-hooks';
import type { MapObject } from '../store/map-object';
import { findFolder, findObject, onObjectsChange } from '../store/object-store';
import { isPhotoDataUrl } from '../store/photo';
import { startMarkerMove } from './marker-move';
import { openPhotoViewer, photoLabel } from './photo-viewer';
import './marker-detail.css';
import { kindOf } from '../store/object-kinds';

/**
 * How long the check mark and "Coordinates copied" stay before the row returns to normal.
 */
const copiedTime = 2000; // milliseconds

/**
 * While item is null, drawing does nothing, so a redraw that is still due after closeMarkerDetail
 * has no effect. The timer is kept so that a second copy can cancel the first one's.
 */
const state = moduleState(() => ({
  /** As it was last seen: it stays readable when someone else deletes it. */
  item: null as MapObject | null,
  isCopied: false,
  copiedReset: undefined as ReturnType<typeof setTimeout> | undefined,
}));

/**
 * The order matters: the item is set before drawing, the content is drawn before the panel opens,
 * and the map is adjusted last, when the sheet already covers its part of it. Without an item, the
 * sheet stays as it is.
 */
export function openMarkerDetail(item: MapObject | null | undefined): void {
  if (!item) return;
  state.item = item;
  // The check mark may still stand from the item shown before.
  state.isCopied = false;
  onObjectsChange(renderSoon);
  renderMarkerDetail();
  openPanel('markerDetailSheet');
  // The body is reused from one item to the next and would keep the scroll position of the last
  // one.
  document.getElementById('mdBody')?.scrollTo(0, 0);
  const position = positionOf(item);
  if (position) keepInFreeView(position, 'markerDetailSheet');
}

export function closeMarkerDetail(): void {
  state.item = null;
  closePanel('markerDetailSheet');
}

/** Undefined once the item has been deleted: nothing can be done with it then. */
const detailItem = (): MapObject | undefined => findObject(state.item?.id);

/**
 * Null for a missing position as well as for coordinates that aren't finite numbers. The sheet
 * then shows a dash, hides the copy button and leaves out the point actions.
 */
const positionOf = ({ latlng }: MapObject): LatLng | null =>
  latlng && Number.isFinite(latlng.lat) && Number.isFinite(latlng.lng) ? latlng : null;

/**
 * With 5 decimals, a latitude of 46.5 and a longitude of 8 give "46.50000, 8.00000".
 */
const formatPosition = ({ lat, lng }: LatLng, decimals: number): string =>
  `${lat.toFixed(decimals)}, ${lng.toFixed(decimals)}`;

/** Such as "03/09/26 14:05" in America, in local time. */
export function formatDetailTime(time: number | null | undefined): string {
  // Zero counts as no time too, not as the start of 1970.
  if (!time) return '—';
  const date = new Date(time);
  return `${formatDate(date, { day: '2-digit', month: '2-digit', year: '2-digit' })} ${formatClock(date)}`;
}

/** The size of the file inside a data URL. */
export function dataUrlBytes(url: unknown): number {
  if (typeof url !== 'string' || !url.includes(',')) return 0;
  // In base64, four characters hold three bytes, and each "=" at the end stands for one byte less.
  // "TWE=" after the comma has length 4 and padding 1, so 3 - 1 = 2 bytes. The lower limit of 0
  // catches broken content such as a lone "==", which would give -1.
  const length = url.length - url.indexOf(',') - 1;
  const padding = url.endsWith('==') ? 2 : url.endsWith('=') ? 1 : 0;
  return Math.max(0, Math.floor((length * 3) / 4) - padding);
}

/**
 * Several changes within a frame lead to one redraw.
 */
const renderSoon = oncePerFrame(renderMarkerDetail);

function renderMarkerDetail(): void {
  if (!state.item) return;
  const current = detailItem();
  const item = current ?? state.item;
  // Keeps the newest version for as long as the item exists. Once it is deleted, the last one
  // stays here and is drawn without its actions and footer.
  state.item = item;
  const closeLabel = isDesktopLayout() ? translateText('Close (Esc)') : translateText('Close');
  // The color ends up in a style attribute, so it is first brought to a hex value, with the color
  // of the item's kind as the fallback.
  const color = normalizeHexColor(item.color, kindOf(item.type).color);
  draw(
    'markerDetailSheet',
    html`
      <header class="ct-sheet-header">
        <span id="mdDot" style="background: ${color}"></span>
        <h2 id="mdTitle" class="ct-sheet-title">${item.name || translateText('Unnamed Object')}</h2>
        <button
          type="button"
          class="ui-icon-btn ct-sheet-close"
          aria-label=${closeLabel}
          title=${closeLabel}
          @click=${closeMarkerDetail}
        >
          ${icon('close', 22)}
        </button>
      </header>
      <div id="mdBody" class="ct-sheet-body">
        ${current ? nothing : html`<p class="md-gone" role="status">${translateText('This item has been deleted.')}</p>`}
        ${positionRow(item)} ${current ? pointActions(item) : nothing} ${photoBlock(item)} ${noteBlock(item)}
        ${facts(item)}
      </div>
      <footer class="md-footer" ?hidden=${!current}>
        <button type="button" class="ui-btn md-delete" @click=${_mdDelete}>
          ${icon('delete')} ${translateText('Delete')}
        </button>
        <button type="button" class="ui-btn primary" @click=${_mdEdit}>
          ${icon('edit')} ${translateText('Edit')}
        </button>
      </footer>
    `,
  );
}

/**
 * The label is a status region, so a screen reader announces the change to "Coordinates copied".
 * Five decimals are shown, while copyPosition copies six.
 */
function positionRow(item: MapObject) {
  const position = positionOf(item);
  const label = translateText('Copy coordinates');
  return html`
    <div class="md-position">
      <div>
        <span class="md-label" role="status">
          ${state.isCopied ? translateText('Coordinates copied') : translateText('Coordinates')}
        </span>
        <span id="mdCoords">${position ? formatPosition(position, 5) : '—'}</span>
      </div>
      <button
        type="button"
        class="ui-icon-btn"
        aria-label=${label}
        title=${label}
        ?hidden=${!position}
        @click=${copyPosition}
      >
        ${icon(state.isCopied ? 'check' : 'copy', 22)}
      </button>
    </div>
  `;
}

/** Each needs a position, and some a feature that may not be part of this app. */
function pointActions(item: MapObject) {
  if (!positionOf(item)) return nothing;
  // Built anew at each drawing, so a feature that has been connected since then gets its button
  // the next time the sheet is drawn.
  const actions = [
    {
      label: translateText('Point Info'),
      glyph: 'point_info',
      run: _mdPointInfo,
      isThere: showPointInfo.exists(),
    },
    {
      label: translateText('Directions'),
      glyph: 'send',
      run: _mdDirections,
      isThere: openDirectionsTo.exists(),
    },
    {
      label: translateText('Navigate To'),
      glyph: 'cm_navigate',
      run: _mdNavigate,
      isThere: navigateToPoint.exists(),
    },
    { label: translateText('Transform'), glyph: 'transform', run: _mdTransform, isThere: true },
  ];
  const button = ({ label, glyph, run }: (typeof actions)[number]) =>
    html`<button type="button" class="ui-btn" @click=${run}>${icon(glyph, 22)}<span>${label}</span></button>`;
  return html`<div class="md-actions">${actions.filter(({ isThere }) => isThere).map(button)}</div>`;
}

function photoBlock({ photo, name }: MapObject) {
  if (!isPhotoDataUrl(photo)) return nothing;
  // Spaces at the end would hide the "=" padding from dataUrlBytes and make the size come out
  // wrong.
  const url = photo.trim();
  const label = translateText('View photo full screen');
  return html`
    <div id="mdPhotoWrap">
      <button type="button" aria-label=${label} title=${label} @click=${_mdOpenPhoto}>
        <img id="mdPhoto" src=${url} alt=${photoLabel(name)} />
        <span id="mdPhotoSize">${formatBytes(dataUrlBytes(url))}</span>
      </button>
    </div>
  `;
}

function noteBlock({ desc }: MapObject) {
  // A note of nothing but spaces gets no block.
  const note = desc?.trim();
  return note ? html`<div id="mdNoteWrap"><p id="mdNote">${note}</p></div>` : nothing;
}

/**
 * An item without a folder and one whose folder can't be found show the same text.
 */
const facts = (item: MapObject) => html`
  <dl class="md-facts">
    <dt>${translateText('Folder')}</dt>
    <dd id="mdFolder">${findFolder(item.folderId)?.name || translateText('— No folder —')}</dd>
    <dt>${translateText('Created')}</dt>
    <dd id="mdCreated">${formatDetailTime(item.createdAt)}</dd>
    <dt>${translateText('Updated')}</dt>
    <dd id="mdUpdated">${formatDetailTime(item.updatedAt)}</dd>
  </dl>
`;

/** What most actions do: they leave the sheet, and go on with the item. */
const leaveFor = (run: (item: MapObject) => void) => (): void => {
  // Looked up when the button is pressed, as the item may have changed or gone since the last
  // drawing. It has to happen before closing, which clears the id that the lookup needs.
  const item = detailItem();
  if (!item) return;
  closeMarkerDetail();
  run(item);
};

const leaveForPosition = (run: (position: LatLng, name: string) => void) => (): void => {
  const item = detailItem();
  const position = item && positionOf(item);
  // Without a valid position the sheet stays open and nothing runs.
  if (!position) return;
  closeMarkerDetail();
  run(position, item.name || translateText('Marker'));
};

export async function copyPosition(): Promise<void> {
  const item = detailItem();
  const position = item && positionOf(item);
  if (!position) return;
  if (await copyText(formatPosition(position, 6))) {
    showToast(translateText('Coordinates copied'));
    showCopied(true);
    // Without this, copying at 0 and again at 1.5 seconds would let the first timer remove the
    // second check mark after half a second.
    clearTimeout(state.copiedReset);
    state.copiedReset = setTimeout(showCopied, copiedTime, false);
  } else {
    showToast(translateText('Could not copy coordinates'), { type: 'warn' });
  }
}

/**
 * If the sheet was closed meanwhile, the drawing does nothing, and the next opening resets the
 * mark.
 */
function showCopied(isCopied: boolean): void {
  state.isCopied = isCopied;
  renderMarkerDetail();
}

export const _mdPointInfo = leaveForPosition((position) => showPointInfo(position));
export const _mdDirections = leaveForPosition(({ lat, lng }, name) => openDirectionsTo(lat, lng, name));
export const _mdNavigate = leaveForPosition((position, name) => navigateToPoint(position, name));
export const _mdTransform = leaveFor((item) => startMarkerMove(item));
/**
 * The editor gets a copy, so replacing a field there leaves the store's item alone. The copy is
 * shallow: nested values such as latlng are still shared.
 */
export const _mdEdit = leaveFor((item) => openObjectEditor({ ...item }));
export const _mdDelete = leaveFor((item) => deleteObject(item.id));

/**
 * Unlike the actions above, this leaves the sheet open, so the user is back at the item after the
 * photo.
 */
export function _mdOpenPhoto(): void {
  const item = detailItem();
  if (item) openPhotoViewer(item.photo, item.name);
}
