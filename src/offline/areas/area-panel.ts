/** On a phone the panel of the area selection can be folded down to its title and buttons, so that more map is in sight. */
import { moduleState } from '../../core/module-state';

const swipe = 40; // pixels

const state = moduleState(() => ({ areaPanelWired: false }));

export function expandAreaSelectPanel(): void {
  const panel = document.getElementById('areaSelectPanel');
  const grab = document.getElementById('areaGrab');
  if (!panel || !grab) return;
  setCollapsed(panel, grab, false);
  if (state.areaPanelWired) return;
  state.areaPanelWired = true;
  // The grab bar is a button, which answers Enter and Space too.
  grab.addEventListener('click', () => setCollapsed(panel, grab, !panel.classList.contains('collapsed')));
  wireSwipe(panel, grab);
}

function setCollapsed(panel: HTMLElement, grab: HTMLElement, isCollapsed: boolean): void {
  panel.classList.toggle('collapsed', isCollapsed);
  grab.ariaExpanded = String(!isCollapsed);
}

function wireSwipe(panel: HTMLElement, grab: HTMLElement): void {
  let startY: number | null = null;
  const listen = (type: 'touchstart' | 'touchend' | 'touchcancel', answer: (event: TouchEvent) => void) =>
    panel.addEventListener(type, answer, { passive: true });
  listen('touchstart', ({ target, touches }) => {
    const element = target as Element;
    const isOnHead = element.closest('#areaGrab, .ct-sheet-header') !== null;
    const isOnControl = element.closest('input, button, select') !== null && !grab.contains(element);
    const isScrolled = (panel.querySelector('.ct-sheet-body')?.scrollTop ?? 0) > 0;
    startY = isOnControl || (isScrolled && !isOnHead) ? null : touches[0].clientY;
  });
  listen('touchend', ({ changedTouches }) => {
    const distance = startY === null ? 0 : changedTouches[0].clientY - startY;
    startY = null;
    if (Math.abs(distance) > swipe) setCollapsed(panel, grab, distance > 0);
  });
  listen('touchcancel', () => {
    startY = null;
  });
}
