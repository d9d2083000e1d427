/** The picture of the current basemap. */
import { getLayerThumbnail } from '../../ui/icons';
import { draw, html, icon } from '../../ui/markup';
import { baseIcon } from './base-select';

const fill = 'width:100%;height:100%;object-fit:cover;border-radius:6px';

export function showBaseThumbnail(key: string): void {
  // baseIcon may answer with the key of a similar map, so a basemap without its own picture can
  // still show one.
  const picture = getLayerThumbnail(baseIcon(key));
  // Seen only when there is no picture.
  const name = key.startsWith('archive:') ? 'offline_tiles' : 'base_imagery';
  draw('baseThumb', picture ? html`<img src=${picture} alt=${key} style=${fill}>` : html`${icon(name)}`);
}
