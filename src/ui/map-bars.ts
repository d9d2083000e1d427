/**
 * The bars over the map's bottom edge: navigation, recording, measuring, drawing. They stand one above the other in
 * `#mapBars`, the first at the bottom, and what else is down there moves up by their height.
 */
import { moduleState } from '../core/module-state';

const state = moduleState(() => ({ resizing: null as ResizeObserver | null }));

export function showMapBar(id: string, isShown: boolean): void {
  const bar = globalThis.document?.getElementById(id);
  if (!bar) return;
  bar.hidden = !isShown;
  bar.classList.toggle('active', isShown);
  const bars = bar.parentElement;
  if (state.resizing || !bars) return;
  state.resizing = new ResizeObserver(([{ contentRect }]) => makeRoom(contentRect.height));
  state.resizing.observe(bars);
}

const makeRoom = (height: number): void =>
  document.documentElement.style.setProperty('--bars-room', height > 0 ? `${height + 8}px` : '0px');
