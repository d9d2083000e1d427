/** What the settings call of features that aren't part of the app yet. */
import { hook } from '../core/hook';

// Exports and account
export const deleteAllExports = hook(async (): Promise<number> => 0);
export const cloudSyncClient = hook((): { start(): void; stop(): void } | null => null);
