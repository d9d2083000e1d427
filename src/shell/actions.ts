/** The page actions of the workspace. */
import { centerMapHere, copyCenterCoords, cycleCenter } from './quick-actions';
import { closeSettings, openSettings, openSettingsPage, settingsBack, showMapPart } from './settings-panel';

// `persistMapFromDrawer` needs the saved maps and `dropMarkerAtGPS` the location: until then, their buttons are hidden.
export const shellActions = {
  centerMapHere,
  closeSettings,
  copyCenterCoords,
  cycleCenter,
  openSettings,
  openSettingsPage,
  settingsBack,
  showMapPart,
};
