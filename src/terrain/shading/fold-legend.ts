/** The legend folds where it would cover much of the map, as on a small phone while a tool's bar is open. */
import { moduleState } from '../../core/module-state';

const leastHeight = 400; // pixels of the map above the bars

const state = moduleState(() => ({ resizing: null as ResizeObserver | null, isCramped: false }));

/** From the first legend on. Between two changes of the room, it is as the user wants it. */
export function foldLegendWhenCramped(legend: HTMLDetailsElement): void {
  const bars = document.getElementById('mapBars');
  if (!bars || state.resizing) return;
  state.resizing = new ResizeObserver(() => {
    const readouts = document.querySelector('.map-readouts')?.getBoundingClientRect().bottom ?? 0;
    const isCramped = bars.getBoundingClientRect().top - readouts < leastHeight;
    if (isCramped !== state.isCramped) legend.open = !isCramped;
    state.isCramped = isCramped;
  });
  state.resizing.observe(bars);
  state.resizing.observe(document.documentElement);
}
