/** What the settings call of features that aren't part of the app yet. */
import { hook } from '../core/hook';

export const cloudSyncClient = hook((): { start(): void; stop(): void } | null => null);
