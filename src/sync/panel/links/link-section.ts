/** What the sections of the other links have in common. They are closed at first. */
import { errorText } from '../../../core/error-text';
import { host } from '../../../core/host';
import { translateText } from '../../../core/i18n/translation';
import { moduleState } from '../../../core/module-state';
import { html, icon, nothing, type TemplateResult } from '../../../ui/markup';
import { showToast } from '../../../ui/toasts';
import type { LinkStatus } from '../../links/link-list';
import { OvertakenError } from '../../links/link-list';
import { teamEvents } from '../../links/team-events';

type Section = { id: string; title: string; status: string; content: TemplateResult };

export const linkSection = ({ id, title, status, content }: Section) => html`
  <details id=${id} class="sync-link">
    <summary class="ui-row">
      <span class="ui-row-text">
        <span class="ui-row-label">${title}</span>
        <span class="ui-row-sub">${status}</span>
      </span>
      ${icon('chevron_down')}
    </summary>
    <div class="sync-link-body">${content}</div>
  </details>
`;

/** For what a link has told: a contact, a drone. */
export const listRow = (mark: TemplateResult, name: string, details: string) => html`
  <li class="ui-row">
    ${mark}
    <span class="ui-row-text">
      <span class="ui-row-label">${name}</span>
      <span class="ui-row-sub">${details}</span>
    </span>
  </li>
`;

/** Short, for a section that is closed. */
export function statusText(status: LinkStatus): string {
  if (status === 'open') return translateText('Connected');
  if (status === 'closed') return translateText('Not connected');
  return status === 'connecting' ? translateText('Connecting…') : translateText('Connection lost. Reconnecting…');
}

type Work = {
  /** What the button says while it works. */
  waiting: string;
  run(): Promise<unknown>;
  /** Makes `run` fail with an `OvertakenError`. */
  cancel(): unknown;
  /** Makes a message of the reason. */
  failure(reason: string): string;
};

const state = moduleState(() => ({
  busy: new Map<string, Work>(),
  /** By field: the fields go when their link opens, and come back when it ends. */
  typed: new Map<string, string>(),
}));

/** Undefined while nothing is under way. */
export const waitingText = (work: string): string | undefined => state.busy.get(work)?.waiting;

type Button = {
  label: string;
  press(): unknown;
  /** What it starts, as `runLinkAction` knows it. */
  work?: string;
  isPrimary?: boolean;
};

/** One that was pressed shows that it works, since a search can take a minute. */
export function linkButton({ label, press, work = '', isPrimary = false }: Button) {
  const busy = state.busy.get(work);
  return html`
    <button type="button" class="ui-btn ${isPrimary ? 'primary' : ''}" aria-busy=${Boolean(busy)} @click=${press}>
      ${busy?.waiting ?? label}
    </button>
    ${busy ? html`<button type="button" class="ui-btn" @click=${busy.cancel}>${translateText('Cancel')}</button>` : nothing}
  `;
}

/** The user has closed the browser's list of ports. */
const isCancelled = (error: unknown): boolean => error instanceof DOMException && error.name === 'NotFoundError';

/** Runs what a button does, once at a time. */
export async function runLinkAction(name: string, work: Work): Promise<void> {
  if (state.busy.has(name)) return;
  state.busy.set(name, work);
  teamEvents.status.tell();
  try {
    await work.run();
  } catch (error) {
    if (error instanceof OvertakenError || isCancelled(error)) return;
    showToast(work.failure(translateText(errorText(error))), { type: 'error', duration: 9000 });
  } finally {
    state.busy.delete(name);
    teamEvents.status.tell();
  }
}

export const field = (id: string): HTMLInputElement => document.getElementById(id) as HTMLInputElement;

/** The trimmed text, or null after the user was told what is missing. */
export function requireText(id: string, message: string): string | null {
  const text = field(id).value.trim();
  if (text) return text;
  showToast(message, { type: 'warn' });
  field(id).focus();
  return null;
}

type Address = { id: string; label: string; placeholder: string; value?: string };

export const addressField = ({ id, label, placeholder, value = '' }: Address) => html`
  <label class="sync-field">
    <span>${label}</span>
    <input
      id=${id}
      class="ui-field"
      inputmode="url"
      placeholder=${placeholder}
      value=${state.typed.get(id) ?? value}
      @input=${({ target }: Event) => state.typed.set(id, (target as HTMLInputElement).value)}
      autocapitalize="off"
      autocomplete="off"
      spellcheck="false"
      translate="no"
    />
  </label>
`;

const baudRates = [57_600, 115_200, 230_400, 460_800, 921_600];

/** Only the Android app can find port and speed by itself. */
export const baudField = (id: string, label: string) => html`
  <select id=${id} class="ui-field" aria-label=${label}>
    ${host().usbSerial ? html`<option value="auto">${translateText('Auto-detect port / baud')}</option>` : nothing}
    ${baudRates.map((rate) => html`<option value=${rate}>${translateText('{v} baud', { v: rate })}</option>`)}
  </select>
`;

/** As the messages on a cable that has opened end. */
export const speedText = (baudRate?: number): string => (baudRate ? ` at ${baudRate} baud` : '');

export function readBaudRate(id: string): number | 'auto' {
  const { value } = field(id);
  return value === 'auto' ? value : Number(value);
}
