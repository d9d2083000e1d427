/**
 * What the offline maps call of features that aren't part of the app yet. A feature that arrives is imported where its
 * hook is called, and its hook goes.
 */
import { hook } from '../core/hook';

/** The bytes of the exported files that wait to be handed over. */
export const exportsFolderSize = hook(async (): Promise<number> => 0);
