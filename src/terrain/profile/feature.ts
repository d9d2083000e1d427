/** How the ground rises and falls along a line. */
export { closeProfileModal, showMeasureProfile } from './profile-modal';
export { closeProfileSheet, showElevationProfile } from './profile-sheet';
