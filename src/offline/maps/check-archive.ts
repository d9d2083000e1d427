/** The check of a saved map, and the dialog with its report. */
import { checkArchive } from '../../archives/archive-check';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { untilStopped } from '../../core/timing';
import { copyText } from '../../ui/copy-text';
import { openDialogBox, qAlert } from '../../ui/dialogs';
import { html } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import { followWork } from './archive-work';
import { describeCheck } from './check-report';
import './check-archive.css';

/**
 * Runs the check behind a progress line, logs the report and then shows it. A map found unreadable
 * is still a finished check and gets the report dialog; only an exception leads to the alert.
 */
export async function mapDataCheck(id: string): Promise<void> {
  try {
    const checking = translateText('Checking…');
    // checkArchive gets no stop signal, so untilStopped ends the waiting in its place. followWork
    // turns a rejection that follows a stop into undefined, and nothing more is shown.
    const report = await followWork(checking, ({ stop }) => untilStopped(checkArchive(id), stop));
    if (!report) return;
    const text = describeCheck(report);
    // Logged before the dialog opens, whatever the result, because copyReport refers the user to
    // the diagnostics when copying fails. The line breaks become bars, which keeps the report a
    // single log line.
    recordError(text.replaceAll('\n', ' | '), 'archive-check', report.ok ? 'warn' : 'error');
    await showReport(report.ok, text);
  } catch (error) {
    const message = translateText('Check failed: {error}', { error: errorText(error) });
    await qAlert(message, { title: translateText('Saved map check') });
  }
}

const showReport = (isReadable: boolean, text: string): Promise<void> =>
  openDialogBox<void>('qDlgBackdrop', undefined, (close) => {
    const title = isReadable ? translateText('Saved map is readable') : translateText('Saved map cannot be read');
    return html`
      <h2 class="q-dlg-title ${isReadable ? 'archive-check-ok' : 'archive-check-failed'}">${title}</h2>
      <pre class="q-dlg-report" tabindex="0">${text}</pre>
      <div class="q-dlg-btns">
        <button type="button" class="q-dlg-btn" @click=${(event: Event) => copyReport(text, event.currentTarget)}>
          ${translateText('Copy')}
        </button>
        <button type="button" class="q-dlg-btn primary" data-act="ok" @click=${() => close()}>
          ${translateText('Close')}
        </button>
      </div>
    `;
  });

/**
 * The button is handed over as an argument because the browser clears currentTarget once the click
 * has been dispatched, and the label changes only after an await.
 */
async function copyReport(text: string, button: EventTarget | null): Promise<void> {
  if (await copyText(text)) {
    if (button instanceof HTMLElement) button.textContent = translateText('Copied');
    return;
  }
  const advice = translateText('Could not copy — the details are in Settings ▸ Version ▸ App diagnostics');
  showToast(advice, { type: 'error', duration: 6000 });
}
