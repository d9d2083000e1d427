/**
 * The form for one record of a list. While it is open, it covers the panel that it is in. Its controls are named as the
 * fields are, and its title's id is its own with "Title".
 */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { choose, dropKeptChoices } from '../kept-choices';
import { showToast } from '../toasts';
import type { RecordList } from './record-list';
import '../edit-form.css';
import './records.css';

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

type FormOptions<Fields extends object> = {
  formId: string;
  list: RecordList<Fields>;
  readFields(record: unknown): Fields | null;
  texts(): { add: string; edit: string; added: string; updated: string };
};

export function createRecordForm<Fields extends object>({ formId, list, readFields, texts }: FormOptions<Fields>) {
  const state = moduleState(() => ({
    /** Null while a record is added. */
    editedId: null as number | null,
    opener: null as Element | null,
    isTyped: false,
  }));
  const findForm = () => document.getElementById(formId) as HTMLFormElement;

  function open(title: string, values: object): void {
    const form = findForm();
    state.opener = document.activeElement;
    dropKeptChoices(form);
    form.reset();
    for (const [name, value] of Object.entries(values)) {
      const control = form.elements.namedItem(name) as Control | null;
      if (control instanceof HTMLSelectElement) choose(control, value);
      else if (control) control.value = String(value || '');
    }
    const heading = document.getElementById(`${formId}Title`);
    if (heading) heading.textContent = title;
    form.hidden = false;
    state.isTyped = false;
    form.oninput = () => {
      state.isTyped = true;
    };
    form.closest('section')?.addEventListener('keydown', leaveOnEscape);
    focusName(form);
  }

  const focusName = (form: HTMLFormElement): void =>
    (form.elements.namedItem('name') as HTMLInputElement).focus({ preventScroll: true });

  /** The page's own Escape would close the whole panel. */
  function leaveOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || findForm().hidden) return;
    event.preventDefault();
    close();
  }

  function close(): void {
    const form = findForm();
    if (form.hidden) return;
    form.hidden = true;
    state.editedId = null;
    if (state.opener instanceof HTMLElement) state.opener.focus({ preventScroll: true });
  }

  return {
    close,

    /** For when the panel closes, which also happens by a tap beside it: what was typed is there when it opens again. */
    leave(): void {
      if (!state.isTyped) close();
    },

    openEmpty(): void {
      state.editedId = null;
      open(texts().add, {});
    },

    edit(id: number): void {
      const item = list.find(id);
      if (!item) return;
      open(texts().edit, item);
      state.editedId = id;
    },

    /** With what the form doesn't show as it is. */
    save(): void {
      const { editedId } = state;
      const form = findForm();
      const values = Object.fromEntries(new FormData(form));
      const fields = readFields(values);
      if (!fields) {
        showToast(translateText('Name is required'), { type: 'warn' });
        focusName(form);
        return;
      }
      void (editedId === null ? list.add([fields]) : list.update(editedId, values));
      close();
      showToast(editedId === null ? texts().added : texts().updated);
    },
  };
}
