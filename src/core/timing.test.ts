import { getEventListeners } from 'node:events';
import { expect, test } from 'vitest';
import { untilStopped } from './timing';

test('a signal stops endless work, and keeps nothing of work that has ended', async () => {
  const stopper = new AbortController();
  const { signal } = stopper;
  expect(await untilStopped(Promise.resolve('rows'), signal)).toBe('rows');
  await expect(untilStopped(Promise.reject(new Error('damaged')), signal)).rejects.toThrow('damaged');
  await expect.poll(() => getEventListeners(signal, 'abort')).toEqual([]);

  const endless = untilStopped(new Promise(() => {}), signal);
  stopper.abort(new Error('stopped'));
  await expect(endless).rejects.toThrow('stopped');
});
