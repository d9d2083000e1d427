/** The search at the top of the desktop workspace: the phone's field in a box of its own, and its results below. */
import { runPageAction } from '../../ui/page-actions';

const findField = () => document.getElementById('searchInput') as HTMLInputElement | null;
const findDrop = () => document.getElementById('dskSearchDrop');

/** False while the field isn't in its box yet. */
export function focusSearch(): boolean {
  const field = findField();
  field?.focus();
  field?.select();
  return field !== null && document.activeElement === field;
}

export const hideSearchDrop = (): void => findDrop()?.classList.remove('open');

/** Results that come after the user has left the search stay hidden. */
function showResults(): void {
  const results = document.getElementById('searchResults');
  const drop = findDrop();
  const hasResults = results !== null && !results.hidden && results.childElementCount > 0;
  const isInUse = document.activeElement === findField() || drop?.classList.contains('open');
  drop?.classList.toggle('open', Boolean(hasResults && isInUse && drop.contains(results)));
}

export function initSearchBox(): void {
  const [field, drop, box] = [findField(), findDrop(), document.getElementById('dskSearchProxy')];
  const results = document.getElementById('searchResults');
  if (!field || !drop || !box || !results) return;
  field.addEventListener('input', showResults);
  field.addEventListener('focus', async () => {
    if (!drop.contains(results)) return; // the phone's layout
    if (!field.value.trim()) await runPageAction('_qShowRecents');
    showResults();
  });
  new MutationObserver(showResults).observe(results, { childList: true, subtree: true, attributeFilter: ['hidden'] });

  document.addEventListener('pointerdown', ({ target }) => {
    if (!drop.contains(target as Node) && !box.contains(target as Node)) hideSearchDrop();
  });
  // Before the page's own keys: Escape leaves the search and closes nothing else.
  const closeOnEscape = (event: KeyboardEvent): void => {
    const isInUse = drop.classList.contains('open') || (event.target === field && drop.contains(results));
    if (event.key !== 'Escape' || !isInUse) return;
    event.preventDefault();
    event.stopPropagation();
    hideSearchDrop();
    field.blur();
  };
  document.addEventListener('keydown', closeOnEscape, true);
}
