/** Every page action, in groups by feature. */

import { mapActions } from '../map/actions';
import { objectActions } from '../objects/actions';
import { offlineActions } from '../offline/actions';
import { shellActions } from '../shell/actions';
import { qAlert, qConfirm, qPrompt } from '../ui/dialogs';
import { openPermissionsMenu } from '../ui/permissions/permission-modal';
import { quarlUndo } from '../ui/undo-banner';
import { clearCache } from './clear-all-data';
import { frameActions } from './frame-actions';
import { settingsActions } from './settings-actions';

/**
 * `clearCache` takes a reload function as its optional first argument. The wrapper drops whatever
 * the caller of an action passes, such as an event, so that it can't take the place of
 * `reloadPage`.
 */
const coreActions = { qAlert, qConfirm, qPrompt, openPermissionsMenu, quarlUndo, clearCache: () => clearCache() };

export const actions = [
  coreActions,
  frameActions,
  settingsActions,
  mapActions,
  objectActions,
  offlineActions,
  shellActions,
];
