/**
 * Keeps the middle of the map above the bars at its bottom edge, of which there can be many: there are the crosshair, the
 * place that the coordinates tell, and the user whom the map follows. What the map shows stays where it is.
 */
import { moduleState } from '../../core/module-state';
import { isViewBorrowed, unaskedMove } from '../../map/camera/borrowed-view';
import { currentMap, type MapView } from '../../map/map-view';
import { isMapHeld, towardsPosition } from './follow-camera';

/** Where the middle is at the lowest, as a part of the height above the bars: they carry the scale and messages. */
const lowestMiddle = 2 / 3;

const state = moduleState(() => ({
  /** By how much of its bottom edge the map does without, in pixels; and how much it should be. */
  room: 0,
  wantedRoom: 0,
}));

/** Until the map is removed. */
export function keepMiddleInSight(map: MapView): void {
  const bars = document.getElementById('mapBars');
  if (!bars) return;
  Object.assign(state, { room: 0, wantedRoom: 0 });
  const measure = (): void => {
    const frame = map.getContainer().getBoundingClientRect();
    const isAnyOpen = bars.querySelector(':scope > :not([hidden])') !== null;
    const free = isAnyOpen ? bars.getBoundingClientRect().top - frame.top : frame.height;
    state.wantedRoom = Math.round(Math.max(0, frame.height - 2 * lowestMiddle * free));
    moveMiddle();
  };
  const resizing = new ResizeObserver(measure);
  resizing.observe(bars);
  resizing.observe(map.getContainer());
  const watching = new AbortController();
  for (const type of ['pointerup', 'pointercancel'])
    window.addEventListener(type, moveMiddle, { signal: watching.signal });
  map.on('moveend', moveMiddle);
  map.once('remove', () => {
    resizing.disconnect();
    watching.abort();
  });
}

/** A gesture or a flight would end with it: their own end calls again. */
function moveMiddle(): void {
  const map = currentMap();
  if (!map || state.room === state.wantedRoom || map.isMoving() || isMapHeld() || isViewBorrowed()) return;
  const { x, y } = map.project(map.getCenter());
  const center = map.unproject([x, y - (state.wantedRoom - state.room) / 2]);
  state.room = state.wantedRoom;
  const padding = { top: 0, left: 0, right: 0, bottom: state.room };
  map.jumpTo({ center, padding }, { ...towardsPosition, ...unaskedMove });
  const crosshair = document.getElementById('mapCrosshair');
  if (crosshair) crosshair.style.bottom = `${state.room}px`;
}
