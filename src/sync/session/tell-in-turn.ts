/**
 * Members who hear no TAK devices learn from the others what those change, and all learn from a user's phone what was
 * changed on the laptop at home. Everybody who hears it would tell it at the same moment: each waits for a while, and tells
 * what nobody else has told meanwhile.
 */
import { moduleState } from '../../core/module-state';
import type { MapObject, ObjectId } from '../../objects/store/map-object';
import { openTeamLinks } from '../links/link-list';

const longestWait = 3000; // ms

const state = moduleState(() => ({
  waiting: new Set<ObjectId>(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export function tellInTurn(items: readonly MapObject[]): void {
  for (const { id } of items) state.waiting.add(id);
  if (state.waiting.size > 0) state.timer ??= setTimeout(tellAll, Math.random() * longestWait);
}

/** A member has said how these items are. */
export function noteTold(items: readonly MapObject[]): void {
  for (const { id } of items) state.waiting.delete(id);
}

function tellAll(): void {
  state.timer = undefined;
  const sessions = openTeamLinks().filter((link) => !link.sendCot);
  for (const id of state.waiting) for (const link of sessions) link.sendItem?.(id);
  state.waiting.clear();
}
