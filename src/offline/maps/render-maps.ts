import { renderOfflineArchives } from '../../archives/archive-list';
import { renderArchiveBasemapOptions } from './basemap-options';
import { renderMapDataPanel } from './map-data-panel';
import { renderArchiveList } from './offline-settings';

/** Follows the list of archives wherever it is shown. */
export function renderOfflineMaps(): void {
  renderArchiveBasemapOptions();
  renderArchiveList();
  void renderMapDataPanel();
}

renderOfflineArchives.connect(renderOfflineMaps);
