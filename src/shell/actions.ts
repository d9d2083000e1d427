/** The page actions of the workspace. */
import { mapActionAt } from './map-action-at';
import { centerMapHere, copyCenterCoords, cycleCenter } from './quick-actions';
import { closeSettings, openSettings, openSettingsPage, settingsBack, showMapPart } from './settings-panel';

// `persistMapFromDrawer` needs the saved maps and `dropMarkerAtGPS` the location: until then, their buttons are hidden.
export const shellActions = {
  centerMapHere,
  closeSettings,
  copyCenterCoords,
  cycleCenter,
  mapActionAt,
  openSettings,
  openSettingsPage,
  settingsBack,
  showMapPart,
};
