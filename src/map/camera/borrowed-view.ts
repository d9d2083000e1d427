/**
 * Some panels move the map to show what they are about. They borrow the user's view for that and give it back when they
 * close, unless the map has been moved meanwhile by the user or for him. A followed position waits for that long.
 */
import type { MapLibreEvent } from 'maplibre-gl';
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { toLatLngBounds } from '../lat-lng-bounds';
import { currentMap, type MapView } from '../map-view';

/** Marks the moves that the user hasn't asked for, and of these the ones from which the map comes back. */
export const unaskedMove = { isUnaskedMove: true };
export const passingMove = { ...unaskedMove, isPassingMove: true };

const isUnaskedMove = (event: object): boolean => 'isUnaskedMove' in event;
export const isPassingMove = (event: object): boolean => 'isPassingMove' in event;

export type BorrowedView = {
  /** With a place that the view doesn't show, the map stays where it is. */
  giveBack(place?: LatLng | null): void;
  /** Leaves the map where it is. */
  keep(): void;
  isBorrowed(): boolean;
};

const readCamera = (map: MapView) => ({
  center: map.getCenter(),
  zoom: map.getZoom(),
  bearing: map.getBearing(),
  pitch: map.getPitch(),
});
type Camera = ReturnType<typeof readCamera>;

/** Each with the camera that it found: the first has the user's own. */
const state = moduleState(() => ({ borrowed: new Map<BorrowedView, Camera>() }));

export const isViewBorrowed = (): boolean => state.borrowed.size > 0;

/** Where the user has the map, also while a panel borrows the view. */
export const usersCamera = (map: MapView): Camera => [...state.borrowed.values()][0] ?? readCamera(map);

/** Runs once, when the map is moved by the user or for them. Returns what ends the waiting. */
export function whenViewMoves(map: MapView, run: () => void): () => void {
  let shown = String(Object.values(readCamera(map)));
  const follow = (event: MapLibreEvent): void => {
    const now = String(Object.values(readCamera(map)));
    // A map that is measured anew reports a move as well.
    const isMoved = !isUnaskedMove(event) && now !== shown;
    shown = now;
    if (!isMoved) return;
    stop();
    run();
  };
  const stop = (): void => void map.off('move', follow);
  map.on('move', follow);
  return stop;
}

/** Move the map with the mark `passingMove` from here on. Null without a map. */
export function borrowView(): BorrowedView | null {
  const map = currentMap();
  if (!map) return null;
  const camera = readCamera(map);
  const bounds = toLatLngBounds(map.getBounds());
  const isShown = (place: LatLng): boolean => bounds.contains(unwrapLine([camera.center, place])[1]);
  let isPassing = false;

  const noteStart = (event: MapLibreEvent): void => {
    isPassing = isPassingMove(event);
  };
  const end = (): void => {
    map.off('movestart', noteStart);
    stopWatching();
    state.borrowed.delete(view);
  };
  /** The end of the last move is reported to all who have let the passing ones go by. */
  const leave = (target: Partial<Camera>): void => {
    if (!view.isBorrowed()) return;
    end();
    const isMovedByOthers = map.isMoving() && !isPassing; // such as the flight that a button has begun
    if (map === currentMap() && !isMovedByOthers) map.jumpTo(target, unaskedMove);
  };
  const view: BorrowedView = {
    giveBack: (place) => leave(place && !isShown(place) ? {} : camera),
    keep: () => leave({}),
    isBorrowed: () => state.borrowed.has(view),
  };
  map.on('movestart', noteStart);
  const stopWatching = whenViewMoves(map, end);
  state.borrowed.set(view, camera);
  return view;
}
