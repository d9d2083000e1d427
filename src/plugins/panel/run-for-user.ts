import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { showToast } from '../../ui/toasts';
import { letPanesShow } from './shown-tools';

/** For what the user has asked for in the panel: they read why it failed. */
export async function runForUser(work: () => Promise<unknown>): Promise<void> {
  letPanesShow();
  try {
    await work();
  } catch (error) {
    recordError(error, 'plugins-panel', 'warn');
    showToast(errorText(error), { type: 'error', duration: 8000 });
  }
}
