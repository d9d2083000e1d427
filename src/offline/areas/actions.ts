/** The page actions of the download screens. */
import { areaSelectionActions } from './area-selection';
import { cancelActiveDownload } from './download-control';
import { regionActions } from './region-download';
import { terrainActions } from './terrain-download';

export const areaActions = { ...areaSelectionActions, ...regionActions, ...terrainActions, cancelActiveDownload };
