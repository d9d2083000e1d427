/** Dialogs, permissions, the undo banner and what is told of stored data. */
export { askToKeepData, tellOfDamagedItems, tellOfDeletedData, tellOfRestoredData } from './data-notice';
export { qAlert, qConfirm, qPrompt } from './dialogs';
export { openPermissionsMenu } from './permissions/permission-modal';
export { closeOtherSheets } from './sheets';
export { quarlUndo } from './undo-banner';
