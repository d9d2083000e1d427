/** The saved maps: their lists, and all that can be done with one. */
import { renderOfflineArchives } from '../../archives/archive-list';
import { followOtherTabs } from './other-tabs';
import './render-maps';

export { mapDataCheck } from './check-archive';
export {
  closeDownloadCatalog,
  downloadMapFromUrl,
  downloadPackage,
  openDownloadCatalog,
  pickDownloadRegion,
} from './download-sheet';
export { exportArchiveMBTiles, mapDataExportPmtiles } from './export-archive';
export { openOfflineMapImport } from './import-map-file';
export {
  closeMapDataPanel,
  mapDataDelete,
  mapDataDownloadRegion,
  mapDataRename,
  mapDataUse,
  mapDataZoom,
  openMapDataPanel,
} from './map-data-panel';
export { selectAreaFromSettings } from './offline-settings';
export { removeOfflineArchive } from './remove-archive';
export { useOfflineArchive } from './use-archive';

export function start(): void {
  followOtherTabs();
  renderOfflineArchives(); // the list may be there already
}
