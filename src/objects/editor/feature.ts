/** The dialogs in which an item is described and styled. */
export {
  clickBesideEditor,
  closeEditDialog,
  navigateAlongFromEdit,
  previewCoordMove,
  saveEditDialog,
  showElevationProfileFromEdit,
} from './edit-dialog';
export { selectPin } from './pin-picker';
export {
  _qsIconSize,
  closeEditStyle,
  openEditStyle,
  selectColor,
  selectColor as selectCustomColor,
} from './style-editor';
