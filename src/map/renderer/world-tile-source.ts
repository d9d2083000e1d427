/** How styles name the tiles of the world map. */

/** In a style: `quarl-shortbread://{z}/{x}/{y}`, then `|` and the tile service's address if there is one. */
export const worldTileScheme = 'quarl-shortbread';

/** Asked for by the worker when the tile service is back: the page then loads the tiles again. */
export const serviceReturnScheme = 'quarl-shortbread-returned';

/** Of the coarse world map that comes with the app. */
export const worldFileMaxZoom = 5;
/** Marks its tiles, also those that the renderer cuts out of them for higher zooms. */
export const worldFileTag = 'world-file';
