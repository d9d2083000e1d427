/** What the renderer doesn't offer to a map that follows the user. It loads with that. */
import type { MapView } from '../map-view';

type Internals = {
  /** How long labels take to appear, in milliseconds. */
  _fadeDuration?: unknown;
  /** Labels are being placed or are fading. */
  _placementDirty?: boolean;
};

/**
 * To be called before a symbol moves on a map at rest. The renderer then places all labels anew, and would draw on until
 * the moved one has faded in. Labels that the user brings into view still fade.
 */
export function moveWithoutFade(map: MapView): void {
  const internals = map as unknown as Internals;
  const { _fadeDuration: usual, _placementDirty: isFading } = internals;
  if (typeof usual !== 'number' || usual === 0 || isFading || map.isMoving() || !map.loaded()) return;
  const ends = ['idle', 'movestart'] as const;
  const restore = (): void => {
    internals._fadeDuration = usual;
    for (const end of ends) map.off(end, restore);
  };
  internals._fadeDuration = 0;
  for (const end of ends) map.on(end, restore);
}

/** The renderer forgets the event of a single turn of the wheel: the zoom would look like a move of the app's. */
export function nameWheelEvents(map: MapView): void {
  map.on('wheel', ({ originalEvent }) => void Object.assign(map.scrollZoom, { _lastWheelEvent: originalEvent }));
}
