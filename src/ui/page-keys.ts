/** Keys without Ctrl or Cmd that are pressed anywhere on the page. */

/** What lies over the page and keeps the keys to itself. */
const takers = ':is(.ct-sheet--over, .q-dlg-backdrop).open';
const fields =
  'input:not([type=checkbox], [type=radio], [type=range], [type=color]), textarea, select, [contenteditable]';

/** False when it was answered already, or is meant for a field, a dialog or an item that is edited. */
export function isForPage(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.isComposing || document.querySelector(takers)) return false;
  return !(event.target instanceof Element && event.target.closest(fields));
}
