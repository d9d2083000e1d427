/** The page actions of the lists of offline maps. */
import { mapDataCheck } from './check-archive';
import {
  closeDownloadCatalog,
  downloadMapFromUrl,
  downloadPackage,
  openDownloadCatalog,
  pickDownloadRegion,
} from './download-sheet';
import { exportArchiveMBTiles, mapDataExportPmtiles } from './export-archive';
import { openOfflineMapImport } from './import-file';
import {
  closeMapDataPanel,
  mapDataDelete,
  mapDataDownloadRegion,
  mapDataRename,
  mapDataUse,
  mapDataZoom,
  openMapDataPanel,
} from './map-data-panel';
import { selectAreaFromSettings } from './offline-settings';
import { removeOfflineArchive } from './remove-archive';
import { useOfflineArchive } from './use-archive';

export const offlineMapActions = {
  closeDownloadCatalog,
  closeMapDataPanel,
  downloadMapFromUrl,
  downloadPackage,
  exportArchiveMBTiles,
  mapDataCheck,
  mapDataDelete,
  mapDataDownloadRegion,
  mapDataExportPmtiles,
  mapDataRename,
  mapDataUse,
  mapDataZoom,
  openDownloadCatalog,
  openMapDataPanel,
  openOfflineMapImport,
  pickDownloadRegion,
  removeOfflineArchive,
  selectAreaFromSettings,
  useOfflineArchive,
};
