import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { showToast } from '../../ui/toasts';
import { giveListAway } from './shown-tools';

/** For what the user has asked for in the panel: they read why it failed. */
export async function runForUser(work: () => Promise<unknown>): Promise<void> {
  giveListAway();
  try {
    await work();
  } catch (error) {
    recordError(error, 'plugins-panel', 'warn');
    showToast(errorText(error), { type: 'error', duration: 8000 });
  }
}
