/** What a tap on an item opens, and moving it. */
export { confirmClearMap } from './clear-map';
export { openClickedItems } from './clicked-items';
export {
  _mdDelete,
  _mdDirections,
  _mdEdit,
  _mdNavigate,
  _mdOpenPhoto,
  _mdPointInfo,
  _mdTransform,
  closeMarkerDetail,
  copyPosition as _mdCopyCoords,
  openMarkerDetail,
} from './marker-detail';
export { finishMarkerMove as _finishMarkerMove } from './marker-move';
export { closePhotoViewer, openPhotoViewer } from './photo-viewer';
