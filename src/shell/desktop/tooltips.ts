/**
 * What an element says in `data-tip` is shown beside it, after the pointer has rested there or the Tab key has led to it.
 * The focus also comes back when a dialog closes, and nobody has asked then.
 */
import { moduleState } from '../../core/module-state';
import { isDisplayed } from '../../core/older-browsers';

const delay = 450; // ms
const gap = 10; // pixels
const margin = 8;

const state = moduleState(() => ({ timer: undefined as ReturnType<typeof setTimeout> | undefined }));

const findTip = () => document.getElementById('dskTip');

export function hideTooltip(): void {
  clearTimeout(state.timer);
  findTip()?.classList.remove('open');
}

/** The tips of one bar appear on its side that faces the map. */
export function installTooltips(bar: HTMLElement, side: 'left' | 'right'): void {
  const schedule = ({ target }: Event): void => {
    const owner = (target as Element).closest<HTMLElement>('[data-tip]');
    hideTooltip();
    if (owner) state.timer = setTimeout(() => showTooltip(owner, side), delay);
  };
  bar.addEventListener('pointerover', schedule);
  bar.addEventListener('keyup', (event) => event.key === 'Tab' && schedule(event));
  for (const type of ['pointerleave', 'focusout', 'pointerdown', 'click', 'scroll']) {
    bar.addEventListener(type, hideTooltip);
  }
}

function showTooltip(owner: HTMLElement, side: 'left' | 'right'): void {
  const tip = findTip();
  if (!tip || !isDisplayed(owner) || !owner.dataset.tip || owner.ariaExpanded === 'true') return;
  tip.textContent = owner.dataset.tip;
  tip.classList.add('open');
  const { left, right, top, height } = owner.getBoundingClientRect();
  const middle = top + height / 2 - tip.offsetHeight / 2;
  tip.style.left = `${Math.round(side === 'right' ? right + gap : left - gap - tip.offsetWidth)}px`;
  tip.style.top = `${Math.round(Math.max(margin, Math.min(middle, innerHeight - tip.offsetHeight - margin)))}px`;
}
