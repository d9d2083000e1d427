/** How styles name the tiles of the world map. */

/** In a style: `quarl-shortbread://{z}/{x}/{y}`, then `|` and the tile service's address if there is one. */
export const worldTileScheme = 'quarl-shortbread';

/** Asked for by the worker when the tile service is back: the page then loads the tiles again. */
export const serviceReturnScheme = 'quarl-shortbread-returned';

/** Of the coarse world map that comes with the app. */
export const worldFileMaxZoom = 5;
export const worldFileTag = 'world-file';

/** Marks a tile with its zoom. The renderer keeps the mark on those that it cuts out of the tile for higher zooms. */
export const tileTag = (zoom: number): string => `zoom-${zoom}`;

/** The zoom up to which a tile can show detail, by its mark. Infinite for tiles of other sources, which have none. */
export function detailOfTag(tag = ''): number {
  if (tag === worldFileTag) return worldFileMaxZoom;
  const [, zoom] = tag.match(/^zoom-(\d+)$/) ?? [];
  return zoom ? Number(zoom) : Number.POSITIVE_INFINITY;
}
