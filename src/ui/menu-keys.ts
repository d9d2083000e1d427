import { isDisplayed } from '../core/older-browsers';

/** The keys of an open menu: arrows, Home and End go through its items, Escape and Tab close it. */
export function handleMenuKey(event: KeyboardEvent, menu: HTMLElement, close: () => void): void {
  if (event.key === 'Escape' || event.key === 'Tab') {
    close();
  } else {
    const items = [...menu.querySelectorAll<HTMLElement>('[role=menuitem]')].filter(isDisplayed);
    const current = items.indexOf(document.activeElement as HTMLElement);
    const next = new Map([
      ['ArrowDown', (current + 1) % items.length],
      ['ArrowUp', current > 0 ? current - 1 : -1],
      ['Home', 0],
      ['End', -1],
    ]).get(event.key);
    if (next === undefined) return;
    items.at(next)?.focus();
  }
  // The page's own Escape would close the panels too.
  event.preventDefault();
  event.stopPropagation();
}
