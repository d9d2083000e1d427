/** The text that a user sends to support. Nothing leaves the device until it is copied. */
import { totalArchiveBytes } from '../../archives/archive-list';
import { APP_VERSION } from '../../core/app-version';
import { formatBootTrace } from '../../core/boot-trace';
import { errorCount, formatErrorReport } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { exportsFolderSize } from '../../core/exports-folder';
import { formatBytes } from '../../core/format-bytes';
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { tileCacheSize } from '../../offline/tiles/tile-budget';
import { copyText } from '../../ui/copy-text';
import { openDialogBox } from '../../ui/dialogs';
import { html, nothing } from '../../ui/markup';
import { findPageAction, runPageAction } from '../../ui/page-actions';
import { queryPermissionStates } from '../../ui/permissions/permission-states';
import { showToast } from '../../ui/toasts';
import { getQuarlMapDiagnostics } from './map-report';
import { askInTime, probe } from './probe';
import './app-diagnostics.css';

/**
 * The JSON is cut at this length, so it may end in the middle of a value: it is for reading, not
 * for parsing.
 */
const maxMapReport = 800; // characters

// The report. Support reads it, so it is English.

const line = (label: string, value: unknown): string => `${label.padEnd(12)}${value}`;

/**
 * Gives `android (native)` on Android; elsewhere the browser's own platform name comes first and
 * the kind follows in parentheses.
 */
function describePlatform(): string {
  const { kind } = host();
  const name = kind === 'android' ? kind : navigator.platform || '?';
  return `${name} (${{ android: 'native', desktop: 'desktop', web: 'web' }[kind]})`;
}

/**
 * The sources are asked one after another, each with its own limit of 5 seconds, so three slow
 * ones can take almost 15 seconds together. The tile cache is read first and apart, so its line is
 * there even when the archives fail.
 */
async function describeStorage(): Promise<string[]> {
  const tiles = await probe(tileCacheSize);
  // Compared with null because an empty cache of 0 bytes still gets its line.
  const tileLine = tiles === null ? [] : [line('tile cache', formatBytes(tiles))];
  try {
    // `askInTime` rather than `probe`, because the reason for the failure goes into the report and
    // `probe` would turn it into null.
    const archives = await askInTime(totalArchiveBytes);
    const exports = (await probe(exportsFolderSize)) ?? 0;
    return [line('OPFS maps', formatBytes(archives)), line('exports', formatBytes(exports)), ...tileLine];
  } catch (error) {
    return [line('storage', `(unavailable: ${errorText(error)})`), ...tileLine];
  }
}

async function describePermissions(): Promise<string[]> {
  const states = await probe(queryPermissionStates);
  if (!states) return ['permissions (probe failed)'];
  // A permission whose state is undefined gets no line.
  const known = Object.entries(states).filter(([, access]) => access !== undefined);
  return ['permissions', ...known.map(([name, access]) => `  ${name.padEnd(14)} ${access}`)];
}

/**
 * An empty array adds no lines at all, so without a map report the heading is gone too.
 */
async function describeMap(): Promise<string[]> {
  const report = await getQuarlMapDiagnostics().catch(() => null);
  return report ? ['', '▸ map', JSON.stringify(report, null, 2).slice(0, maxMapReport)] : [];
}

/**
 * The three parts are read at the same time, so their waits overlap. Each turns its failures into
 * text or into nothing, which matters because a single rejection in `Promise.all` would lose the
 * whole report.
 */
export async function writeAppReport(): Promise<string> {
  const [storage, permissions, map] = await Promise.all([describeStorage(), describePermissions(), describeMap()]);
  return [
    line('version', APP_VERSION),
    line('platform', describePlatform()),
    line('online', navigator.onLine ?? '?'),
    line('errors', `${errorCount()} recorded this session`),
    ...storage,
    ...permissions,
    '',
    formatBootTrace(),
    '',
    '▸ errors',
    formatErrorReport(),
    ...map,
  ].join('\n');
}

// The dialog

export async function openAppDiagnostics(): Promise<void> {
  // The dialog's answer is the name of the page action to run next, or undefined when it is just
  // closed. Handing the name out lets that action start after the dialog has given its answer, not
  // from inside its click handler.
  const next = await openDialogBox<string | undefined>('appDiagOverlay', undefined, (close, box) => {
    // Started without waiting: the dialog appears with `reading…`, and the report replaces it
    // later. The element is looked up after an await, when this callback has already returned its
    // markup.
    void showReport(box);
    const advice = translateText(
      'Build, storage, permissions and errors this session. Nothing leaves the device until you copy it.',
    );
    // Each waits for the report.
    const button = (label: string, press: (event: Event) => unknown, look = '') =>
      html`<button type="button" class="q-dlg-btn ${look}" disabled @click=${press}>${label}</button>`;
    return html`
      <h2 class="q-dlg-title">${translateText('App diagnostics')}</h2>
      <p class="q-dlg-msg">${advice}</p>
      <pre id="appDiagBody" class="q-dlg-report" translate="no" tabindex="0">reading…</pre>
      <div class="q-dlg-btns app-diag-btns">
        ${button(translateText('Copy diagnostics'), ({ currentTarget }: Event) => copyReport(box, currentTarget), 'primary')}
        ${
          findPageAction('openLocationDiagnostics')
            ? button(translateText('Open location diagnostics'), () => close('openLocationDiagnostics'))
            : nothing
        }
        ${button(translateText('Enable permissions'), () => close('openPermissionsMenu'))}
        <button type="button" class="q-dlg-btn" data-act="ok" @click=${() => close(undefined)}>
          ${translateText('Close')}
        </button>
      </div>
    `;
  });
  if (next) await runPageAction(next);
}

const reportElement = (box: HTMLElement) => box.querySelector('#appDiagBody') as HTMLElement;

/**
 * The text goes in before the buttons are enabled, so the placeholder can't be copied. Close is
 * not disabled in the markup and works during the wait.
 */
async function showReport(box: HTMLElement): Promise<void> {
  const report = await writeAppReport();
  reportElement(box).textContent = report;
  for (const button of box.querySelectorAll('button')) button.disabled = false;
}

/**
 * Copies the text on show instead of writing a new report, so users send what they have read. The
 * caller reads `currentTarget` during the click, because the event no longer has it after an
 * await.
 */
async function copyReport(box: HTMLElement, button: EventTarget | null): Promise<void> {
  if (await copyText(reportElement(box).textContent ?? '')) {
    if (button instanceof HTMLElement) button.textContent = translateText('Diagnostics copied');
    return;
  }
  // A failed copy leaves the button's label as it was and offers a way that needs no clipboard.
  const advice = translateText('Could not copy — screenshot this panel instead');
  showToast(advice, { type: 'error', duration: 6000 });
}
