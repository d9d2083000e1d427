import { expect, test } from 'vitest';
import { sanitizeChatMessage } from './read-chat-message';

const message = { id: 'cm-1', type: 'text', content: 'Hello', name: 'Ana', ts: 5 };

test('what is missing or odd gets a plain value, and nothing else comes along', () => {
  const odd = { ...message, name: undefined, color: 'red', duration: -5, ts: 0, mimeType: 'audio/ogg;codecs=opus' };
  expect(sanitizeChatMessage({ ...odd, _mine: true, content: 'x'.repeat(4100) })).toEqual({
    id: 'cm-1',
    type: 'text',
    content: 'x'.repeat(4000),
    mimeType: 'audio/webm',
    name: 'Unknown',
    role: '',
    from: '',
    via: '',
    color: '#f97316',
    duration: 0,
    ts: expect.any(Number),
  });
  expect(sanitizeChatMessage({ ...message, duration: 100_000 })?.duration).toBe(86_400);
  const times = [{ ts: 1e18, age: -5 }, { age: 1e18 }].map((odd) => sanitizeChatMessage({ ...message, ...odd }));
  expect(times).toMatchObject([
    { ts: expect.closeTo(Date.now(), -5), age: 0 },
    { ts: 5, age: 86_400_000 },
  ]);
});

test.each([
  null,
  'Hello',
  [],
  { ...message, id: 'a b' },
  { ...message, id: 'x'.repeat(65) },
  { ...message, type: 'audio', content: 'AA*A' },
  { ...message, type: 'audio', content: 'A'.repeat(8_000_001) },
  { ...message, type: 'audio', content: undefined },
])('%.60o is no message', (value) => {
  expect(sanitizeChatMessage(value)).toBeNull();
});
