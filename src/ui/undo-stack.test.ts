import { expect, test, vi } from 'vitest';
import { createUndoStack } from './undo-stack';

test('the newest 25 actions can be undone, newest first', async () => {
  const stack = createUndoStack();
  const undone: number[] = [];
  for (let number = 1; number <= 26; number++) stack.push(`step ${number}`, () => undone.push(number));
  expect(stack.size()).toBe(25);
  expect(await stack.undo()).toBe('step 26');
  while (stack.canUndo()) await stack.undo();
  expect(undone.at(-1)).toBe(2);
  expect(await stack.undo()).toBeNull();
});

test('a failing undo reaches the caller and is not offered again', async () => {
  const stack = createUndoStack();
  stack.push('', async () => {
    throw new Error('gone');
  });
  expect(stack.peek()?.label).toBe('Undo');
  await expect(stack.undo()).rejects.toThrow('gone');
  expect(stack.canUndo()).toBe(false);
});

test('listeners hear of every change, even after one that fails', () => {
  const stack = createUndoStack();
  const listener = vi.fn();
  stack.onChange(() => {
    throw new Error('display');
  });
  const stop = stack.onChange(listener);
  const entry = stack.push('Deleted "Camp"', () => {});
  stack.clear();
  stack.clear();
  stop();
  stack.push('again', () => {});
  expect(listener.mock.calls).toEqual([[entry], [null]]);
});
