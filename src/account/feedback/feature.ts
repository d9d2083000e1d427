/** Reports to the makers of the app: those that users write, and those of failures. */
import { startAutoErrorReports } from './error-reports';
import { startFeedbackQueueFlush } from './queue';

export { openFeedbackDialog as sendFeedback } from './dialog';

export function start(): void {
  startFeedbackQueueFlush();
  startAutoErrorReports();
}
