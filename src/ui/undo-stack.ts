/** Actions that can be undone in this run of the page, newest last. */
import { createListeners } from '../core/listeners';
import { moduleState } from '../core/module-state';

export type UndoEntry = { label: string; undo: () => unknown; at: number };
export type UndoStack = ReturnType<typeof createUndoStack>;

export function createUndoStack(cap = 25) {
  const state = moduleState(() => ({ entries: [] as UndoEntry[] }));
  const listeners = createListeners<[newest: UndoEntry | null]>('undo-listener');
  const peek = (): UndoEntry | null => state.entries.at(-1) ?? null;

  const tellListeners = (): void => listeners.tell(peek());

  return {
    peek,
    canUndo: (): boolean => state.entries.length > 0,
    size: (): number => state.entries.length,

    push(label: string, undo: () => unknown): UndoEntry | null {
      if (typeof undo !== 'function') return null;
      const entry = { label: label || 'Undo', undo, at: Date.now() };
      state.entries = [...state.entries, entry].slice(-cap);
      tellListeners();
      return entry;
    },

    /** Returns the label of what was undone. A failure reaches the caller, and the entry is gone. */
    async undo(): Promise<string | null> {
      const entry = state.entries.pop();
      tellListeners();
      await entry?.undo();
      return entry?.label ?? null;
    },

    clear(): void {
      if (state.entries.length === 0) return;
      state.entries = [];
      tellListeners();
    },

    onChange: listeners.add,
  };
}

export const appUndoStack = createUndoStack();
