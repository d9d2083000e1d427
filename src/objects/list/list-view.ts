/**
 * Draws the list. Every row has the same height, and only those in view are on the page: thousands of items open and
 * scroll as fast as a few.
 */

import { moduleState } from '../../core/module-state';
import { oncePerFrame } from '../../core/timing';
import { draw, html, repeat, type TemplateResult } from '../../ui/markup';
import { periodOf } from '../store/search-periods';
import { entryKey, type ListEntry } from './list-entries';
import { entryContent, periodColor } from './list-rows';

/** Drawn above and below the view, for the next moment of scrolling and for the Tab key. */
const spareRows = 6;

const state = moduleState(() => ({ entries: [] as ListEntry[] }));

const listElement = (): HTMLElement | null => document.getElementById('objectsList');

export function showNoEntries(reason: TemplateResult): void {
  state.entries = [];
  const list = listElement();
  if (!list) return;
  list.removeAttribute('role');
  list.removeAttribute('style');
  draw(list, reason);
}

export function showEntries(entries: ListEntry[]): void {
  state.entries = entries;
  const list = listElement();
  if (!list) return;
  list.role = 'list';
  list.style.setProperty('--obj-rows', String(entries.length));
  list.parentElement?.addEventListener('scroll', drawSoon, { passive: true });
  addEventListener('resize', drawSoon);
  drawRows(list);
}

const drawSoon = oncePerFrame(() => {
  const list = listElement();
  if (list && state.entries.length > 0) drawRows(list);
});

/** The row that has the focus stays on the page, wherever the list is scrolled. */
function drawRows(list: HTMLElement): void {
  const { entries } = state;
  const focused = list.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  const focusedPlace = focused ? findPlace(focused.closest<HTMLElement>('.obj-row')) : -1;
  const places = placesInView(list);
  if (focused && focusedPlace < places[0]) places.unshift(focusedPlace);
  else if (focused && focusedPlace > places[places.length - 1]) places.push(focusedPlace);
  draw(list, html`${repeat(places, (place) => entryKey(entries[place]), row)}`);

  if (!focused || document.activeElement === focused) return;
  // Its row has gone, and with it the focus: the next one gets it.
  const next = focused.isConnected
    ? focused
    : list.querySelector<HTMLElement>(`[aria-posinset="${focusedPlace + 1}"] button`);
  next?.focus({ preventScroll: true });
}

/** Where the row is now, or what took its place. */
function findPlace(row: HTMLElement | null): number {
  const place = state.entries.findIndex((entry) => entryKey(entry) === row?.dataset.key);
  return place >= 0 ? place : Math.min(Number(row?.ariaPosInSet) || 1, state.entries.length) - 1;
}

function placesInView(list: HTMLElement): number[] {
  const scroll = list.parentElement ?? list;
  const count = state.entries.length;
  const rowHeight = list.offsetHeight / count || 1;
  const first = Math.max(0, Math.floor(scroll.scrollTop / rowHeight) - spareRows);
  const end = Math.min(count, Math.ceil((scroll.scrollTop + scroll.clientHeight) / rowHeight) + spareRows);
  return Array.from({ length: end - first }, (_, index) => first + index);
}

function row(place: number): TemplateResult {
  const entry = state.entries[place];
  const group = entry.kind === 'item' ? entry.group : undefined;
  const period = entry.kind === 'item' && group === 'period' ? periodOf(entry.item) : undefined;
  const groupColor = period ? periodColor(period) : 'var(--ui-line-strong)';
  return html`
    <div
      class="obj-row obj-${entry.kind} ${group ? 'obj-grouped' : ''}"
      role="listitem"
      aria-posinset=${place + 1}
      aria-setsize=${state.entries.length}
      data-key=${entryKey(entry)}
      style="--obj-place:${place};--obj-color:${groupColor}"
    >
      ${entryContent(entry)}
    </div>
  `;
}
