/** The keyboard in a list of options that stand in rows: the list is one stop of the tab key, arrows move inside it. */

const listOptions = (list: Element) => [...list.querySelectorAll<HTMLElement>('[role=option]')];

/**
 * Roving tab stop: one option gets tabIndex 0 and the others -1, so the tab key comes back to the
 * option used last. The browser's own scrolling on focus is turned off, because scrollIntoView
 * with 'nearest' moves the list only as far as needed.
 */
function focusOnly(options: HTMLElement[], target: HTMLElement): void {
  for (const option of options) option.tabIndex = option === target ? 0 : -1;
  target.focus({ preventScroll: true });
  target.scrollIntoView({ block: 'nearest' });
}

/** Focuses the selected option, else the first. */
export function focusOption(list: Element | null): void {
  const options = list ? listOptions(list) : [];
  const target = options.find((option) => option.ariaSelected === 'true') ?? options[0];
  if (target) focusOnly(options, target);
}

/**
 * Must be attached to the list itself, since the options are looked up under currentTarget. Where
 * there is no target, the key keeps its default effect.
 */
export function moveOptionFocus(event: KeyboardEvent): void {
  const options = listOptions(event.currentTarget as Element);
  const focused = options.find((option) => option === document.activeElement);
  const target = focused && findNext(options, focused, event.key);
  if (!target) return;
  event.preventDefault();
  focusOnly(options, target);
}

function findNext(options: HTMLElement[], from: HTMLElement, key: string): HTMLElement | undefined {
  const index = options.indexOf(from);
  const isRightToLeft = getComputedStyle(from).direction === 'rtl';
  const place = from.getBoundingClientRect();
  // Strict comparisons: from an option spanning 100 to 200, one at 200 to 300 only touches it and
  // isn't in its column.
  const isInColumn = (option: HTMLElement) => {
    const { left, right } = option.getBoundingClientRect();
    return left < place.right && right > place.left;
  };
  switch (key) {
    case 'Home':
      return options[0];
    case 'End':
      return options.at(-1);
    case 'ArrowRight':
      // Past either end the index finds nothing, so the focus stays instead of wrapping round.
      return options[index + (isRightToLeft ? -1 : 1)];
    case 'ArrowLeft':
      return options[index + (isRightToLeft ? 1 : -1)];
    case 'ArrowDown':
      return options.slice(index + 1).find(isInColumn);
    case 'ArrowUp':
      return options.slice(0, index).findLast(isInColumn);
    default:
      return undefined;
  }
}
