/** Keys that are pressed anywhere on the page. */

/** What lies over the page and keeps the keys to itself. */
const takers = ':is(.ct-sheet--over, .q-dlg-backdrop).open';
const fields =
  'input:not([type=checkbox], [type=radio], [type=range], [type=color]), textarea, select, [contenteditable]';

export const isPageTaken = (): boolean => document.querySelector(takers) !== null;

/** False when it was answered already, or is meant for a field, a dialog or an item that is edited. */
export function isForPage(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.isComposing || isPageTaken()) return false;
  return !(event.target instanceof Element && event.target.closest(fields));
}

/**
 * What the key says. Shortcuts are on a Latin keyboard: on a Greek or Cyrillic one, a letter counts as what a Latin one
 * has in its place.
 */
export function shortcutKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isOtherLetter = /^(?!\p{Script=Latin})\p{Letter}$/u.test(key);
  const latin = code === 'Comma' ? ',' : code.match(/^Key(.)$/)?.[1];
  if (!isOtherLetter || !latin) return key;
  return key === key.toLowerCase() ? latin.toLowerCase() : latin;
}
