/** The chats that a radio or a plugin has sent or heard, by the uid of their event: each crosses to the other side once. */
import { moduleState } from '../../core/module-state';

const state = moduleState(() => ({ uids: new Set<string>() }));

export const hasSeenChat = (uid: string): boolean => state.uids.has(uid);
export const noteSeenChat = (uid: string): void => void state.uids.add(uid);
