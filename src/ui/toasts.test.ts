import { expect, test } from 'vitest';
import { resolveToastPolicy, showToast } from './toasts';

test.each([
  ['Import FAILED: no space', true],
  ['The failsafe is on', false],
  ['Error: no answer', true],
  ['No errors found', false],
  ['Permissiondenied', true],
  ["You can't do that", true],
  ['You can’t do that', false],
  ['Map items stay on this device only', false],
])('an untyped message shows when its words tell of a failure: %s', (message, show) => {
  expect(resolveToastPolicy(message).show).toBe(show);
});

test('a warning or an error always shows, an empty message never', () => {
  expect(resolveToastPolicy('Saved', { type: 'warn' })).toEqual({ show: true, duration: 6000 });
  expect(resolveToastPolicy('Saved', { type: 'success' }).show).toBe(false);
  expect(resolveToastPolicy('Saved', 9000).show).toBe(false);
  for (const nothing of [undefined, null, '  '])
    expect(resolveToastPolicy(nothing, { type: 'error' }).show).toBe(false);
});

test.each([
  [500, 500],
  [0, 0],
  [{ duration: 0 }, 6000],
  [{ duration: 9000 }, 9000],
])('options %o give a duration of %i ms', (options, duration) => {
  expect(resolveToastPolicy('Failed', options).duration).toBe(duration);
});

test('without a page, a toast is dropped', () => {
  expect(() => showToast('Failed')).not.toThrow();
});
