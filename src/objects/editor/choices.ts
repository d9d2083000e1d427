/** The selects of the edit dialog. */
import { translateText } from '../../core/i18n/translation';
import { choose } from '../../ui/kept-choices';
import type { ObjectId } from '../store/map-object';

/** The first choice is none of the entries, and selected. */
export function fillChoices(
  select: HTMLSelectElement,
  none: string,
  entries: readonly { id: ObjectId; name: string }[],
) {
  select.replaceChildren(new Option(none, ''), ...entries.map(({ id, name }) => new Option(name, String(id))));
}

/** For an id whose folder, search period or assignment isn't on this device. */
export const chooseEntry = (select: HTMLSelectElement, id: unknown): void =>
  choose(select, id, translateText('Not on this device'));
