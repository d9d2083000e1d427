/** Dialogs, permissions and the undo banner. */
export { qAlert, qConfirm, qPrompt } from './dialogs';
export { openPermissionsMenu } from './permissions/permission-modal';
export { closeOtherSheets } from './sheets';
export { quarlUndo } from './undo-banner';
