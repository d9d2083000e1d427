/** The Map Items panel. */
import { timeBootPhaseSync } from '../../core/boot-trace';
import { renderObjectsList } from './objects-list';

export { deleteObject } from '../store/deletion';
export { assignToFolder, createFolder, toggleFolderVisibility } from '../store/folders';
export { toggleSearchPeriodVisibility as toggleOpPeriodVisibility } from '../store/search-periods';
export {
  printAssignmentSheet,
  printOpPeriodChoice,
  printOpPeriodIcs204,
  printOpPeriodPacket,
} from './assignment-printing';
export { _qMoveToFolderUI, deleteFolderById, promptCreateFolder } from './folder-dialogs';
export { toggleObjectVisibility } from './list-rows';
export { closeObjPanel } from './object-menu';
export { deleteAllObjects, filterObjects, openObjPanel } from './objects-list';
export { addOpPeriod, bulkOpPeriod, deleteOpPeriod } from './period-dialogs';

/**
 * The render function is handed over, not called, so that the boot trace can run it as a phase
 * under this name. Being inside `start`, this waits for the caller: importing the module for one
 * of its re-exports doesn't draw the list through this line.
 */
export const start = (): void => timeBootPhaseSync('renderObjectsList', renderObjectsList);
