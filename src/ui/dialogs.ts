/** The questions that every panel asks the user. Each answers through a promise and can be dismissed. */
import './dialogs.css';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { draw, html, icon, layerIcon, nothing, type TemplateResult } from './markup';
import { openModal } from './modal-box';
import { speakerLine } from './speaker';

/** By the id of its backdrop, the box that waits for an answer, as the operation that cancels it. */
const state = moduleState(() => ({ waiting: new Map<string, () => void>() }));

type BoxOptions = {
  /** Takes the question back. */
  signal?: AbortSignal;
  /** The selector of what gets the focus. */
  firstControl?: string;
};

/**
 * Shows a box and resolves with what its content passes to `close`, or with `cancelled` on Escape, on a press beside
 * the box, when another box takes its place, and when `signal` says so. Enter presses the button with `data-act="ok"`.
 */
export function openDialogBox<Answer>(
  backdropId: string,
  cancelled: Answer,
  content: (close: (answer: Answer) => void, box: HTMLElement) => TemplateResult,
  { signal, firstControl = 'input, select, textarea, .q-choice, [data-act="ok"]' }: BoxOptions = {},
): Promise<Answer> {
  state.waiting.get(backdropId)?.();
  const backdrop = document.getElementById(backdropId) ?? document.createElement('div');
  backdrop.id = backdropId;
  const box = document.createElement('div');
  box.className = 'q-dlg';
  return new Promise((resolve) => {
    const end = new AbortController();
    const close = (answer: Answer): void => {
      if (end.signal.aborted) return;
      state.waiting.delete(backdropId);
      end.abort();
      resolve(answer);
    };
    const dismiss = (): void => close(cancelled);
    state.waiting.set(backdropId, dismiss);
    signal?.addEventListener('abort', dismiss, { signal: end.signal });
    draw(box, content(close, box));
    const names = [...box.querySelectorAll('.ui-speaker, .q-dlg-title, .q-dlg-msg')].map((part) =>
      part.textContent?.trim(),
    );
    box.ariaLabel = names.filter(Boolean).join('. ');
    box.addEventListener('keydown', pressConfirmingButton, { signal: end.signal });
    openModal(backdrop, box, { signal: end.signal, dismiss, firstControl });
  });
}

/** A focused button or link keeps the Enter key: on "Cancel" it must not confirm. */
function pressConfirmingButton(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.isComposing) return;
  const target = event.target as HTMLElement;
  if (target.closest('textarea')) return;
  if (event.repeat) event.preventDefault(); // the key that opened the dialog is still held down
  if (event.repeat || target.closest('button, a')) return;
  event.preventDefault();
  (event.currentTarget as HTMLElement).querySelector<HTMLElement>('[data-act="ok"]')?.click();
}

const titleRow = (title: string) => html`<h2 class="q-dlg-title"><span>${title}</span></h2>`;

const cancelButton = (label: string, cancel: () => void) =>
  html`<button type="button" class="q-dlg-btn" data-act="cancel" @click=${cancel}>${label}</button>`;

const okButton = (label: string, confirm: () => void, danger = false) => html`
  <button type="button" class="q-dlg-btn primary ${danger ? 'danger' : ''}" data-act="ok" @click=${confirm}>
    ${label}
  </button>
`;

export type DialogOptions = {
  /** Who asks where it isn't the app. */
  speaker?: string;
  title?: string;
  okLabel?: string;
  cancelLabel?: string;
  /** For a question whose "yes" destroys something. */
  danger?: boolean;
  /** An address in the message that can be pressed. */
  link?: string;
};
export type PromptOptions = DialogOptions & {
  defaultValue?: string;
  placeholder?: string;
  inputType?: string;
  /** How many of the text are seen at once; one unless given. */
  lines?: number;
};
type DialogKind = 'confirm' | 'prompt' | 'alert';
type ModalDialogOptions = PromptOptions & {
  kind?: DialogKind;
  message?: string;
  /** For a question that doesn't take the place of others, and may open below them. */
  backdropId?: string;
  /** Takes the question back. */
  signal?: AbortSignal;
};

const okLabels = { alert: 'OK', prompt: 'Save', confirm: 'Confirm' };

export function showModalDialog(options: ModalDialogOptions & { kind: 'prompt' }): Promise<string | null>;
export function showModalDialog(options: ModalDialogOptions & { kind?: 'confirm' | 'alert' }): Promise<boolean>;
export function showModalDialog(options: ModalDialogOptions): Promise<string | boolean | null> {
  const { kind = 'confirm', message, speaker, title, danger, link, backdropId = 'qDlgBackdrop', signal } = options;
  const isPrompt = kind === 'prompt';
  const cancelled = isPrompt ? null : false;
  const content = (close: (answer: string | boolean | null) => void, box: HTMLElement): TemplateResult => {
    const confirm = () => close(isPrompt ? (box.querySelector<HTMLInputElement>('#qDlgInput')?.value ?? '') : true);
    return html`
      ${speakerLine(speaker)} ${title ? titleRow(title) : nothing}
      <p class="q-dlg-msg">${link ? withLink(message, link) : message}</p>
      ${isPrompt ? promptInput(options) : nothing}
      <div class="q-dlg-btns">
        ${kind === 'alert' ? nothing : cancelButton(options.cancelLabel || translateText('Cancel'), () => close(cancelled))}
        ${okButton(options.okLabel || okLabels[kind], confirm, danger)}
      </div>
    `;
  };
  return openDialogBox<string | boolean | null>(backdropId, cancelled, content, { signal });
}

function withLink(message = '', link: string) {
  const [before, after] = message.split(link);
  return html`${before}<a class="q-dlg-link" href=${link} target="_blank" rel="noopener noreferrer">${link}</a>${after}`;
}

function promptInput({
  message,
  title,
  inputType = 'text',
  placeholder = '',
  defaultValue = '',
  lines = 1,
}: ModalDialogOptions) {
  const name = message || title || '';
  if (lines > 1) {
    return html`<textarea
      id="qDlgInput"
      class="q-dlg-input ui-field"
      rows=${lines}
      aria-label=${name}
      autocomplete="off"
      .value=${defaultValue}
    ></textarea>`;
  }
  return html`<input
    id="qDlgInput"
    class="q-dlg-input ui-field"
    type=${inputType}
    placeholder=${placeholder}
    aria-label=${name}
    autocomplete="off"
    .value=${defaultValue}
  />`;
}

export const qConfirm = (message: string, options?: DialogOptions): Promise<boolean> =>
  showModalDialog({ ...options, kind: 'confirm', message });

/** The text exactly as typed; null when cancelled. */
export const qPrompt = (message: string, options?: PromptOptions): Promise<string | null> =>
  showModalDialog({ ...options, kind: 'prompt', message });

export const qAlert = (message: string, options?: DialogOptions): Promise<boolean> =>
  showModalDialog({ ...options, kind: 'alert', message });

export type Choice<Value> = { label: string; icon?: string; value: Value };

/** One button for each option. It has a backdrop of its own, so a pending question stays as it is. */
export function showChooser<Value>(question: {
  title?: string;
  subtitle?: string;
  options: Choice<Value>[];
}): Promise<Value | null> {
  const { title, subtitle, options } = question;
  return openDialogBox<Value | null>('qChooserBackdrop', null, (close) => {
    const button = (option: Choice<Value>) => html`
      <button type="button" class="q-dlg-btn q-choice" @click=${() => close(option.value)}>
        ${option.icon ? layerIcon(option.icon, 16) : nothing}<span>${option.label}</span>
      </button>
    `;
    return html`
      <div class="q-dlg-head">
        ${titleRow(title || translateText('Choose'))}
        <button type="button" class="ui-icon-btn" aria-label=${translateText('Close')} @click=${() => close(null)}>
          ${icon('close')}
        </button>
      </div>
      <p class="q-dlg-msg" ?hidden=${!subtitle}>${subtitle}</p>
      <div class="q-choices">${options.map(button)}</div>
    `;
  });
}

export type FormField = {
  key: string;
  label: string;
  /** An input type; `number` unless given. */
  type?: string;
  value?: string | number;
  placeholder?: string;
};

/** Text fields answer trimmed text; all others the number at the start of the text, or NaN. */
export function showFieldForm(
  title: string,
  fields: FormField[],
  // biome-ignore lint/suspicious/noExplicitAny: the caller's own fields say which values are texts
): Promise<Record<string, any> | null> {
  return openDialogBox<Record<string, string | number> | null>('qDlgBackdrop', null, (close, box) => {
    box.id = 'geomForm';
    const readFields = () => {
      const inputs = box.querySelectorAll('input');
      const values = fields.map(({ key, type }, index) => {
        const text = inputs[index]?.value ?? '';
        return [key, type === 'text' ? text.trim() : Number.parseFloat(text)];
      });
      close(Object.fromEntries(values));
    };
    return html`
      ${titleRow(title)} ${fields.map(formField)}
      <div class="q-dlg-btns">
        ${cancelButton(translateText('Cancel'), () => close(null))} ${okButton(translateText('Add'), readFields)}
      </div>
    `;
  });
}

const formField = ({ key, label, type = 'number', value = '', placeholder = '' }: FormField) => html`
  <div class="geom-field">
    <label for="gf_${key}">${label}</label>
    <input
      id="gf_${key}"
      class="q-dlg-input ui-field"
      type=${type}
      step="any"
      inputmode=${type === 'text' ? 'text' : 'decimal'}
      placeholder=${placeholder}
      .value=${String(value)}
    />
  </div>
`;

/** Undefined when cancelled: an empty text is a valid choice. */
export function showSelectDialog(
  title: string,
  options: { label: string; value: unknown }[],
  current?: unknown,
): Promise<string | undefined> {
  return openDialogBox<string | undefined>('qDlgBackdrop', undefined, (close, box) => {
    const entry = ({ label, value }: { label: string; value: unknown }) =>
      html`<option value=${String(value)} ?selected=${String(value) === String(current)}>${label}</option>`;
    return html`
      ${titleRow(title)}
      <div class="geom-field">
        <select id="qSelDlg" class="q-dlg-input ui-field" aria-label=${title}>
          ${options.map(entry)}
        </select>
      </div>
      <div class="q-dlg-btns">
        ${cancelButton(translateText('Cancel'), () => close(undefined))}
        ${okButton('OK', () => close(box.querySelector('select')?.value))}
      </div>
    `;
  });
}
