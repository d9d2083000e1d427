/** The page actions of the offline maps. */
import { closeMapDataPanel, openMapDataPanel } from './map-data-panel';

export const offlineActions = { closeMapDataPanel, openMapDataPanel };
