/** Icons by name: glyphs that take the colour of the text, and pictures for the keys of basemaps and overlays. */
import { escapeAttr } from '../core/escape-html';
import { appIcons, layerIcons } from './icon-names';
import { layerThumbnails } from './layer-thumbnails';

/** The shapes, by glyph. They are large, and the first view has its icons in the page. */
const shapes: Record<string, string> = {};

export async function loadGlyphs(): Promise<void> {
  if (!shapes.location_on) addGlyphs((await import('./icon-glyphs')).glyphs);
}

/** Draws the icons that are there already, too. */
export function addGlyphs(glyphs: Record<string, string>): void {
  Object.assign(shapes, glyphs);
  for (const path of globalThis.document?.querySelectorAll<SVGPathElement>('path[data-glyph]') ?? []) {
    path.setAttribute('d', shapes[path.dataset.glyph ?? '']);
    path.removeAttribute('data-glyph');
  }
}

/** Every glyph is drawn in the square of 960 units above the origin. */
export const glyphSvg = (shape: string, size: number): string => svg(`d="${shape}"`, size);

const svg = (path: string, size: number): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 -960 960 960" fill="currentColor" aria-hidden="true"><path ${path}/></svg>`;

/** `preferLayerIcons` decides for a name that both a layer and the app have. An unknown name gets the marker. */
export function renderIconSvg(icon: string, size = 20, preferLayerIcons = false): string {
  const glyph = (preferLayerIcons && layerIcons.get(icon)) || appIcons.get(icon) || layerIcons.get(icon);
  const name = glyph ?? 'location_on';
  return shapes[name] ? glyphSvg(shapes[name], size) : svg(`data-glyph="${name}"`, size);
}

/** The path of the picture for a basemap or overlay. */
export function getLayerThumbnail(key: string): string | undefined {
  const picture = layerThumbnails.get(key);
  return picture && `/icons/layers/${picture}.webp`;
}

const thumbnailImage = (path: string, label: string, name: string): string =>
  `<img src="${path}" alt="${escapeAttr(label, name)}" loading="lazy">`;

export function iconSpan(name: string, label = '', size = 20): string {
  const thumbnail = getLayerThumbnail(name);
  return thumbnail
    ? `<span class="ui-icon ui-icon--thumb" aria-hidden="true">${thumbnailImage(thumbnail, label, name)}</span>`
    : `<span class="ui-icon" aria-hidden="true">${renderIconSvg(name, size)}</span>`;
}

/** The size of a placeholder's icon, by what it is inside of; the last match counts. */
const placeholderSizes: [place: string, size: number][] = [
  ['#brControls', 22],
  ['#topbar, .layers-icon-row', 22],
  ['[data-icon].ct-item-icon', 22],
  ['.obj-item', 18],
  ['#contextMenu, .obj-ctx, #searchResults', 18],
  ['#permModal', 22],
  ['.ct-sheet-close, .point-info-close, .obj-panel-back, .settings-back', 22],
  ['.obj-fab', 26],
];

/** Fills every element that names its icon in `data-icon`. */
export function hydrateIcons(root: ParentNode = document): void {
  for (const element of root.querySelectorAll<HTMLElement>('[data-icon]')) hydrateIcon(element);
}

function hydrateIcon(element: HTMLElement): void {
  const name = element.dataset.icon ?? '';
  const label = element.dataset.iconLabel || name || 'icon';
  const isInLayerList = element.closest('#styleTweaksList, #overlayCatalog') !== null;
  const thumbnail = isInLayerList ? undefined : getLayerThumbnail(name);
  const size = placeholderSizes.findLast(([place]) => element.closest(place))?.[1] ?? 20;
  const markup = thumbnail ? thumbnailImage(thumbnail, label, name) : renderIconSvg(name, size, isInLayerList);
  element.classList.toggle('ui-icon--thumb', thumbnail !== undefined);
  const content = document.createRange().createContextualFragment(markup);
  // Until the shape has loaded, the one that came with the page stays.
  const shown = element.querySelector('path')?.getAttribute('d');
  if (shown) content.querySelector('path[data-glyph]')?.setAttribute('d', shown);
  element.replaceChildren(content);
}
