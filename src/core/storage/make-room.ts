/** Room for what can't be loaded again: map items and settings go before the tiles that were only seen. */
import { hook } from '../hook';

/** Deletes what can be missed most easily, such as cached tiles. False when there was nothing to delete. */
export const makeRoom = hook(async (): Promise<boolean> => false);

/** Saves, and up to two times more with more room when the storage is full. */
export async function saveMakingRoom<Result>(save: () => Promise<Result>, more = 2): Promise<Result> {
  try {
    return await save();
  } catch (error) {
    if (more === 0 || !isStorageFull(error) || !(await makeRoom().catch(() => false))) throw error;
    return saveMakingRoom(save, more - 1);
  }
}

/** A full disk shows as a failure of the database without a reason. */
const isStorageFull = (error: unknown): boolean =>
  ['QuotaExceededError', 'UnknownError', 'AbortError'].includes((error as Partial<Error> | null)?.name ?? '');
