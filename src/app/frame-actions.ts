/** The page actions of the frame: the drawer, the menu at the locate button, and the panels still without content. */

import { closeGpsActionsMenu, toggleGpsActions } from '../location/gps-actions-menu';
import { closeOtherSheets, closePanel, openPanel, togglePanel } from '../ui/sheets';

/**
 * Each feature that fills its panel brings these two actions itself: its line goes then, and `hidden` from its button in
 * the Tools sheet.
 */
const emptyPanels: [panel: string, open: typeof openPanel, openAction: string, closeAction: string][] = [
  ['searchOverlay', togglePanel, 'toggleSearch', 'closeSearch'],
  ['measurePanel', togglePanel, 'toggleMeasure', 'closeMeasure'],
  ['savedMapsPanel', openPanel, 'openSavedMapsPanel', 'closeSavedMapsPanel'],
  ['gearPanel', openPanel, 'openGearPanel', 'closeGearPanel'],
  ['pluginsPanel', openPanel, 'openPluginsPanel', 'closePluginsPanel'],
  ['teamPanel', openPanel, 'openTeamPanel', 'closeTeamPanel'],
  ['teamSyncPanel', openPanel, 'openTeamSyncPanel', 'closeTeamSyncPanel'],
  ['teamChatPanel', openPanel, 'openTeamChatPanel', 'closeTeamChatPanel'],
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
