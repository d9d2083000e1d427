/** The selects of the edit dialog. */
import { translateText } from '../../core/i18n/translation';
import type { ObjectId } from '../store/map-object';

/** The first choice is none of the entries, and selected. */
export function fillChoices(
  select: HTMLSelectElement,
  none: string,
  entries: readonly { id: ObjectId; name: string }[],
) {
  select.replaceChildren(new Option(none, ''), ...entries.map(({ id, name }) => new Option(name, String(id))));
}

/**
 * Stored values come from other languages and devices too. One that isn't among the choices gets a choice of its own,
 * so that saving keeps it.
 */
export function choose(select: HTMLSelectElement, value: unknown, label = String(value)): void {
  const text = String(value ?? '');
  if (text === '') return;
  if (![...select.options].some((option) => option.value === text)) {
    const option = new Option(label, text);
    option.dataset.kept = '';
    select.append(option);
  }
  select.value = text;
}

/** For an id whose folder, search period or assignment isn't on this device. */
export const chooseEntry = (select: HTMLSelectElement, id: unknown): void =>
  choose(select, id, translateText('Not on this device'));

export function dropKeptChoices(root: ParentNode): void {
  for (const option of root.querySelectorAll('option[data-kept]')) option.remove();
}
