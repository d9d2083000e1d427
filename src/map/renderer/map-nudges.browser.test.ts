import { expect, test, vi } from 'vitest';
import { type MapView, setCurrentMap } from '../map-view';
import { scheduleMapNudges } from './map-nudges';

test('the map is woken after the start, but never while the user begins to drag or zoom it', () => {
  vi.useFakeTimers();
  const invalidateSize = vi.fn();
  const map = { invalidateSize, triggerRepaint: () => {}, isMoving: () => true, getStyle: () => undefined };
  setCurrentMap(map as unknown as MapView);
  scheduleMapNudges();
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  vi.advanceTimersByTime(3000);
  expect(invalidateSize).not.toHaveBeenCalled();
  document.body.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  vi.advanceTimersByTime(400);
  document.body.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  vi.advanceTimersByTime(900);
  expect(invalidateSize).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(invalidateSize).toHaveBeenCalled();
});
