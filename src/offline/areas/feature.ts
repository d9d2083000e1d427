/** Downloading a part of the map. */
export {
  cancelAreaSelect,
  confirmAreaDownload,
  downloadOfflineMaps,
  onAreaSelectZoomChange,
  startAreaSelect,
} from './area-selection';
export { cancelActiveDownload } from './download-control';
export {
  closeRegionDownload,
  confirmRegionDownload,
  filterRegionDownload,
  onRegionDownloadZoomChange,
  openRegionDownload,
  showRegionList as regionDownloadBack,
} from './region-download';
export {
  closeTerrainRegionPicker,
  filterTerrainRegions,
  openTerrainRegionPicker,
  saveCurrentAreaTerrain,
} from './terrain-download';
export { downloadCurrentArea, saveCurrentView } from './view-download';
