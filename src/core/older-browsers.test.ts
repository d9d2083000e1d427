/*
 * Checks the replacements for newer browser functions, running the same signal test with the
 * built-in `AbortSignal.any` and without it.
 */
import { expect, test, vi } from 'vitest';
import { anySignal, parseUrl } from './older-browsers';

test('reads addresses, also beside another one, and has null for what is none', () => {
  expect(parseUrl('/tiles?x=1', 'https://maps.example')?.href).toBe('https://maps.example/tiles?x=1');
  expect([parseUrl('/tiles'), parseUrl('https://')]).toEqual([null, null]);
});

test.each(['new', 'old'])(
  'in a browser that is %s, a signal ends with the first of those that it consists of',
  (age) => {
    const any = vi.spyOn(AbortSignal, 'any');
    // Deleting the property makes `anySignal` take its own path. The spy still exists and has to
    // count no calls.
    if (age === 'old') Reflect.deleteProperty(AbortSignal, 'any');
    const [user, limit] = [new AbortController(), new AbortController()];
    const signal = anySignal(undefined, user.signal, limit.signal);
    expect(signal.aborted).toBe(false);
    limit.abort('too late');
    user.abort('not wanted');
    expect([signal.aborted, signal.reason]).toEqual([true, 'too late']);
    // Both have ended by now, so the order of the arguments decides, not which one ended first.
    expect(anySignal(user.signal, limit.signal).reason).toBe('not wanted');
    expect(any).toHaveBeenCalledTimes(age === 'new' ? 2 : 0);
  },
);
