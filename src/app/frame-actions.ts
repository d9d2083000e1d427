/** The page actions of the frame: the drawer, the menu at the locate button, and the panels still without content. */
import { closeOtherSheets, closePanel, openPanel, togglePanel } from '../core/sheets';
import { closeGpsActionsMenu, toggleGpsActions } from '../location/gps-actions-menu';
import './frame.css';

/** Each feature that fills its panel brings these two actions itself: its line goes then. */
const emptyPanels: [panel: string, open: typeof openPanel, openAction: string, closeAction: string][] = [
  ['searchOverlay', togglePanel, 'toggleSearch', 'closeSearch'],
  ['addObjMenu', togglePanel, 'toggleAddMenu', 'closeAddMenu'],
  ['objPanel', openPanel, 'openObjPanel', 'closeObjPanel'],
  ['measurePanel', togglePanel, 'toggleMeasure', 'closeMeasure'],
  ['savedMapsPanel', openPanel, 'openSavedMapsPanel', 'closeSavedMapsPanel'],
  ['gearPanel', openPanel, 'openGearPanel', 'closeGearPanel'],
  ['pluginsPanel', openPanel, 'openPluginsPanel', 'closePluginsPanel'],
  ['teamPanel', openPanel, 'openTeamPanel', 'closeTeamPanel'],
  ['teamSyncPanel', openPanel, 'openTeamSyncPanel', 'closeTeamSyncPanel'],
  ['teamChatPanel', openPanel, 'openTeamChatPanel', 'closeTeamChatPanel'],
  ['markerDetailSheet', openPanel, 'openMarkerDetail', 'closeMarkerDetail'],
  ['printPanel', openPanel, 'openPrintPanel', 'closePrintPanel'],
];

export const frameActions: Record<string, (id?: string) => void> = {
  closeOtherSheets,
  toggleDrawer: () => togglePanel('drawer'),
  closeDrawer: () => closePanel('drawer'),
  toggleGpsActions,
  closeGpsActionsMenu,
};
for (const [panel, open, openAction, closeAction] of emptyPanels) {
  frameActions[openAction] = () => open(panel);
  frameActions[closeAction] = () => closePanel(panel);
}
