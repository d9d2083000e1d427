import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addMapObject, commitChange } from './local-changes';
import { sendSoon } from './publishing';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.clearAllTimers());

test('every change has a later time than the one before, also within a millisecond', () => {
  const item = addMapObject({ type: 'marker', latlng: { lat: 46, lng: 8 } });
  const before = item.updatedAt;
  for (const _ of [1, 2]) void commitChange({ changed: [item] });
  expect(item.updatedAt).toBe(before + 2);
});

test('thousands of messages are sent in order, without stopping the page, and one that fails stops no other', async () => {
  let clock = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  const sent: number[] = [];
  const numbers = Array.from({ length: 100 }, (_, index) => index);
  for (const number of numbers) {
    sendSoon(() => {
      clock += 1;
      if (number === 3) throw new Error('no link');
      sent.push(number);
    });
  }
  expect(sent).toEqual([]); // the change that they tell of isn't complete yet
  await Promise.resolve();
  expect(sent.length).toBeLessThan(20);
  vi.advanceTimersByTime(100);
  expect(sent).toEqual(numbers.filter((number) => number !== 3));
});
