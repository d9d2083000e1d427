/** The menu that opens beside a button of the toolbar. */
import { moduleState } from '../../core/module-state';
import { activeTool } from '../../objects/drawing/tool-state';
import { draw, html, icon, nothing } from '../../ui/markup';
import { handleMenuKey } from '../../ui/menu-keys';
import { runToolbarItem } from './run-toolbar-item';
import { hideSearchDrop } from './search-box';
import { isArmed, type ToolbarItem } from './toolbar-items';
import { hideTooltip } from './tooltips';

const margin = 8; // pixels, to the button and to the edge of the window

/**
 * Null while no menu is open. The anchor tells which button opened it, and aborting `ending`
 * removes the listeners of that one opening.
 */
const state = moduleState(() => ({ opened: null as { anchor: HTMLElement; ending: AbortController } | null }));

const findFlyout = () => document.getElementById('dskFlyout');

/** A second press on the same button closes it. */
export function openFlyout(anchor: HTMLElement, title: string, items: ToolbarItem[]): void {
  // Must be read before closeFlyout, which sets state.opened to null. Otherwise a second press
  // would open the menu again.
  const wasOpen = state.opened?.anchor === anchor;
  closeFlyout();
  const flyout = findFlyout();
  if (wasOpen || !flyout) return;
  hideTooltip();
  hideSearchDrop();
  flyout.ariaLabel = title;
  draw(flyout, html`<h3>${title}</h3>${items.map(flyoutItem)}`);
  flyout.classList.add('open');
  const button = anchor.getBoundingClientRect();
  // Read after drawing, as the height depends on the items. In a window 768 high, a menu of 300
  // gives 768 - 300 - 8 = 460: a button at 600 puts the menu at 460, one at 200 leaves it at 200.
  // A menu taller than the window starts at the margin, with its end cut off.
  const lowest = innerHeight - flyout.offsetHeight - margin;
  flyout.style.left = `${Math.round(button.left - margin - flyout.offsetWidth)}px`;
  flyout.style.top = `${Math.round(Math.max(margin, Math.min(button.top, lowest)))}px`;
  anchor.ariaExpanded = 'true';
  state.opened = { anchor, ending: new AbortController() };
  listenForClosing(flyout, anchor, state.opened.ending.signal);
  // The focus moves into the menu when the button shows a focus ring, as after the keyboard. After
  // a mouse press it normally stays on the button.
  if (anchor.matches(':focus-visible')) flyout.querySelector<HTMLElement>('[role=menuitem]')?.focus();
}

/**
 * Does nothing when no menu is open, so other modules call it without checking first.
 */
export function closeFlyout(): void {
  const { anchor, ending } = state.opened ?? {};
  if (!anchor) return;
  ending?.abort();
  state.opened = null;
  const flyout = findFlyout();
  // The focus returns to the button if it was inside the menu, before the menu is hidden. Focus
  // elsewhere, as after a press on the map, is left alone.
  if (flyout?.contains(document.activeElement)) anchor.focus();
  flyout?.classList.remove('open');
  anchor.ariaExpanded = 'false';
}

/**
 * A choice closes the menu before the tool runs, so the focus is back on the button by the time
 * the tool starts.
 */
const flyoutItem = (item: ToolbarItem) => html`
  <button
    type="button"
    role="menuitem"
    tabindex="-1"
    class=${[isArmed(item, activeTool()) ? 'on' : '', item.only ? `${item.only}-only` : ''].join(' ')}
    @click=${() => {
      closeFlyout();
      void runToolbarItem(item);
    }}
  >
    ${icon(item.icon)}<span>${item.label}</span>${item.key ? html`<kbd>${item.key}</kbd>` : nothing}
  </button>
`;

function listenForClosing(flyout: HTMLElement, anchor: HTMLElement, signal: AbortSignal): void {
  // Before the page's own keys: Escape closes this menu and nothing else.
  document.addEventListener('keydown', (event) => handleMenuKey(event, flyout, closeFlyout), { signal, capture: true });
  // Presses on the button itself are left out. Otherwise the pointerdown would close the menu, and
  // the click after it would find nothing open and open it again.
  const closeOutside = ({ target }: Event) => {
    if (!flyout.contains(target as Node) && !anchor.contains(target as Node)) closeFlyout();
  };
  document.addEventListener('pointerdown', closeOutside, { signal, capture: true });
  window.addEventListener('resize', closeFlyout, { signal });
}
