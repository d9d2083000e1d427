import { expect, test, vi } from 'vitest';
import type { ChatMessage } from '../links/chat-message';
import { ownChatXml, ownPositionXml } from './own-tak';

const ts = Date.UTC(2027, 0, 1, 12);

test.each([
  ['where the user stands still', () => ownPositionXml({ lat: 46, lng: 8, ts }, 60), '12:06:00'],
  ['what is said again after a gap', () => ownChatXml({ id: 'm', content: 'Found', ts } as ChatMessage), '12:07:00'],
])('%s has its own time, and lives on from now', (_case, write, stale) => {
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 1, 12, 5) });
  expect(write()).toContain('time="2027-01-01T12:00:00Z"');
  expect(write()).toContain(`stale="2027-01-01T${stale}Z"`);
});
