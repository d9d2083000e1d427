/** What the device doesn't store at present, although the user has changed it. Saves are repeated until they succeed. */
import { hook } from '../hook';
import { moduleState } from '../module-state';

/** Shows or removes the mark that stays on the screen meanwhile. */
export const showUnsavedMark = hook((_isShown: boolean): void => {});

const retryInterval = 20_000; // ms

const state = moduleState(() => ({
  /** By kind of data. */
  troubles: new Map<string, { message: string; retry: () => unknown }>(),
  timer: undefined as ReturnType<typeof setInterval> | undefined,
}));

export const unsavedMessages = (): string[] => [...state.troubles.values()].map(({ message }) => message);

export function retrySaves(): void {
  for (const { retry } of state.troubles.values()) retry();
}

/** `retry` runs from time to time until `clearUnsaved`, and when the user asks for it. */
export function markUnsaved(what: string, message: string, retry: () => unknown): void {
  state.troubles.set(what, { message, retry });
  state.timer ??= setInterval(retrySaves, retryInterval);
  showUnsavedMark(true);
}

export function clearUnsaved(what: string): void {
  if (!state.troubles.delete(what) || state.troubles.size > 0) return;
  clearInterval(state.timer);
  state.timer = undefined;
  showUnsavedMark(false);
}
