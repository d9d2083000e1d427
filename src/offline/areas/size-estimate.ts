/** How large a download of the basemap will be, before anything is known of its tiles. */
import { countTiles, type TileArea } from '../../archives/tile-maths';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translateHtml, translateText } from '../../core/i18n/translation';
import { html, icon, nothing, translatedHtml } from '../../ui/markup';
import { vectorTopZoom } from './download-source';

export type SizeEstimate = { tiles: number; bytes: number; maxZoom: number };

const vectorTileBytes = 40 * 1024;
const rasterTileBytes = 12 * 1024;
const largeDownload = 50_000; // tiles
/** The lowest zoom at which basemaps have trails. */
const detailZoom = 12;

export function estimateSize(area: TileArea, isVector: boolean): SizeEstimate {
  const maxZoom = isVector ? Math.min(area.maxZoom, vectorTopZoom) : area.maxZoom;
  const tiles = countTiles({ ...area, minZoom: Math.min(area.minZoom, maxZoom), maxZoom });
  return { tiles, bytes: tiles * (isVector ? vectorTileBytes : rasterTileBytes), maxZoom };
}

const warning = (text: string) => html`<p class="area-warning">${icon('warning', 18)}<span>${text}</span></p>`;

/** For questions, in MB without decimals. */
export const wholeMegabytes = ({ bytes }: SizeEstimate): string => String(Math.round(bytes / 1024 ** 2));

/** `layerName` is left out where the screen names the layer elsewhere. */
export function estimateContent({ tiles, bytes, maxZoom }: SizeEstimate, isVector: boolean, layerName?: string) {
  const figures = translateHtml(
    '{tiles} tiles · ~{size}',
    {},
    { tiles: `<b>${formatNumber(tiles)}</b>`, size: `<b>${formatBytes(bytes)}</b>` },
  );
  return html`
    ${maxZoom < detailZoom ? warning(translateText('Overview only, without detail')) : nothing}
    <p>${translatedHtml(figures)}${layerName ? html` · <b>${layerName}</b>` : nothing}</p>
    ${isVector ? html`<p class="area-note">${translateText('Vector · capped at z14 (overzooms beyond)')}</p>` : nothing}
    ${
      tiles > largeDownload
        ? warning(translateText('Large download — several minutes and significant data + storage.'))
        : nothing
    }
  `;
}
