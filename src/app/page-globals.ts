/** Window globals for the developer console, support and the native shells. Page actions are globals as well. */
import { formatBootTrace, listBootMarks } from '../core/boot-trace';
import { formatErrorReport, getErrorLog, recordError } from '../core/error-log';

declare global {
  /** True from page load until the first run's defaults are applied. */
  var _QB_FIRST_RUN: boolean | undefined;
}

export function setPageGlobals(): void {
  Object.assign(globalThis, {
    quarlBootTrace: formatBootTrace,
    quarlBootMarks: listBootMarks,
    quarlErrors: getErrorLog,
    quarlErrorReport: formatErrorReport,
    quarlRecordError: recordError,
  });
}
