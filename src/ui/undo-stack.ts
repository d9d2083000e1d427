/** Actions that can be undone in this run of the page, newest last. */
import { moduleState } from '../core/module-state';

export type UndoEntry = { label: string; undo: () => unknown; at: number };
type ChangeListener = (newest: UndoEntry | null) => void;
export type UndoStack = ReturnType<typeof createUndoStack>;

export function createUndoStack(cap = 25) {
  const state = moduleState(() => ({ entries: [] as UndoEntry[], listeners: new Set<ChangeListener>() }));
  const peek = (): UndoEntry | null => state.entries.at(-1) ?? null;

  function tellListeners(): void {
    for (const listener of state.listeners) {
      try {
        listener(peek());
      } catch {
        // A display that fails must not stop the deletion or its undo.
      }
    }
  }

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

    /** Returns the operation that removes the listener. */
    onChange(listener: ChangeListener): () => void {
      if (typeof listener === 'function') state.listeners.add(listener);
      return () => void state.listeners.delete(listener);
    },
  };
}

export const appUndoStack = createUndoStack();
