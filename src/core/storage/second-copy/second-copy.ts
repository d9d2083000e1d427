/**
 * A browser can lose its whole database, for example when it is killed while it writes, and keep the site's files. So what
 * the user can't get again has a second copy in files, and a new database begins with it.
 */
import { attempt } from '../../error-log';
import { moduleState } from '../../module-state';
import { canCopy, copiedStores, copyFolderName, isCopied } from './copied-stores';

/** Milliseconds in which more changes can come. The map is drawn first. */
const pause = 1000;

const state = moduleState(() => ({
  /** The changed keys by database. */
  changed: new Map<string, Set<string>>(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

/** To be called after records were written or removed. */
export function copyLater(database: string, storeName: string, keys: readonly string[]): void {
  const changed = copiedStores[database] === storeName ? keys.filter(isCopied) : [];
  if (changed.length === 0 || !canCopy()) return;
  state.changed.set(database, new Set([...(state.changed.get(database) ?? []), ...changed]));
  state.timer ??= setTimeout(copyChanges, pause);
}

async function copyChanges(): Promise<void> {
  const changes = state.changed;
  state.changed = new Map();
  await attempt('second-copy', async () => {
    const { copyRecords } = await import('./start-copy');
    for (const [database, keys] of changes) await copyRecords(database, [...keys]);
  });
  state.timer = state.changed.size > 0 ? setTimeout(copyChanges, pause) : undefined;
}

export type StoreContent = { storeName: string; records: [key: string, value: unknown][] };

export const hasCopy = (database: string): boolean => database in copiedStores && canCopy();

/** What a new database begins with. Fails when there may be a copy that can't be read now: it must not be replaced. */
export async function readCopy(database: string): Promise<StoreContent | undefined> {
  const storeName = copiedStores[database];
  const root = await navigator.storage.getDirectory().catch(() => undefined); // private windows may have no files
  if (!storeName || !root) return undefined;
  try {
    await root.getDirectoryHandle(copyFolderName);
  } catch (error) {
    if ((error as Error).name === 'NotFoundError') return undefined; // the app starts for the first time
    throw error;
  }
  const { readRecords } = await import('./copy-files');
  return { storeName, records: await readRecords(database) };
}

/** Undefined when there is no copy that can be read. */
export async function readCopiedRecord(database: string, key: string): Promise<unknown> {
  try {
    const { readRecord } = await import('./copy-files');
    return await readRecord(database, key);
  } catch {
    return undefined;
  }
}
