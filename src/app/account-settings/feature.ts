/** What the settings say about the account: a feature of its own, as not every deployment has an account service. */
import { settingsActions } from '../settings-actions';

export const { setAccountSync } = settingsActions;
