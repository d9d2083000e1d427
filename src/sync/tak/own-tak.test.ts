import { expect, test, vi } from 'vitest';
import { ownPositionXml } from './own-tak';

test('who stands still has an event with the time of their last position, which lives on from now', () => {
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 1, 12, 5) });
  const event = ownPositionXml({ lat: 46, lng: 8, ts: Date.UTC(2027, 0, 1, 12) }, 60);
  expect(event).toContain('time="2027-01-01T12:00:00Z"');
  expect(event).toContain('stale="2027-01-01T12:06:00Z"');
});
