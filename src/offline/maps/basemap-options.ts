/** The saved maps in the page's select of basemaps. */
import { archiveName, savedMaps } from '../../archives/archive-list';
import { isRasterTileType } from '../../archives/archive-record';
import { translateText } from '../../core/i18n/translation';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { redrawBaseLayerStack } from '../../map/map-hooks';

/**
 * Rebuilds the group from the saved maps on each call, so repeated calls leave no duplicates.
 */
export function renderArchiveBasemapOptions(): void {
  const select = document.querySelector<HTMLSelectElement>('#baseLayerSelect');
  if (!select) return;
  // Read before the old group goes, since removing the selected option moves the select to another
  // one. An empty value falls back to the current base key.
  const chosen = select.value || currentBaseKey();
  for (const group of select.querySelectorAll('optgroup[data-archives]')) group.remove();
  if (savedMaps().length > 0) {
    const label = translateText('PMTiles — offline (imported)');
    const group = Object.assign(document.createElement('optgroup'), { label });
    group.dataset.archives = '';
    for (const { id, tileType } of savedMaps()) {
      const kind = isRasterTileType(tileType) ? translateText('raster') : translateText('vector');
      group.append(new Option(`${archiveName(id)} · ${kind}`, `archive:${id}`));
    }
    select.append(group);
  }
  // A key that no longer has an option leaves the select with nothing chosen.
  select.value = chosen;
  redrawBaseLayerStack(); // it shows the names
}
