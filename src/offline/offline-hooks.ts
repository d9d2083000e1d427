/** What the offline maps call of features above them. */
import { hook } from '../core/hook';

/** The bytes of the exported files that wait to be handed over. */
export const exportsFolderSize = hook(async (): Promise<number> => 0);
