/**
 * Everything the app keeps on the device goes through `kvStore` and the named stores opened from it. An operation that
 * loses its database connection, as happens when a phone wakes the page, runs once more.
 */
import { moduleState } from '../module-state';
import { wait } from '../timing';
import { isDbConnectionLost, isRestored, type KeyValueStore, openStore, type StoreStep } from './database';
import { readCopiedRecord } from './second-copy/second-copy';

export { isDbConnectionLost, type KeyValueStore, type StoreStep };

export async function retryStoreCall<Result>(operation: () => Promise<Result>, delay: number): Promise<Result> {
  try {
    return await operation();
  } catch (error) {
    if (!isDbConnectionLost(error)) throw error;
    await wait(delay);
    return operation();
  }
}

export function createRetryingStore(store: KeyValueStore, delay = 300): KeyValueStore {
  const retry = <Result>(operation: () => Promise<Result>) => retryStoreCall(operation, delay);
  return {
    ...store,
    getItem: (key) => retry(() => store.getItem(key)),
    setItem: (key, value) => retry(() => store.setItem(key, value)),
    runStep: (run, mode) => retry(() => store.runStep(run, mode)),
    updateItem: (key, change) => retry(() => store.updateItem(key, change)),
    removeItem: (key) => retry(() => store.removeItem(key)),
    keys: () => retry(() => store.keys()),
    length: () => retry(() => store.length()),
    key: (index) => retry(() => store.key(index)),
    clear: () => retry(() => store.clear()),
    // The callback runs once the read has ended, so that a repeated read can't call it twice for an entry.
    async iterate<Value, Result>(callback: (value: Value, key: string, position: number) => Result | undefined) {
      const entries = await retry(async () => {
        const read: [Value, string, number][] = [];
        await store.iterate<Value, never>((...entry) => void read.push(entry));
        return read;
      });
      for (const entry of entries) {
        const result = callback(...entry);
        if (result !== undefined) return result;
      }
    },
    createInstance: (options) => createRetryingStore(store.createInstance(options), delay),
  };
}

/** The record of the signed-in account; clearing all data keeps it. */
export const accountRecordKey = 'quarlith_account';

const writing = moduleState(() => ({ isAllowed: (_key: string): boolean => true }));

const databaseName = 'quarlith-data';

/** A database of its own: a new named store never makes the map items wait for another page. */
export const kvStore = createRetryingStore(openStore(databaseName, 'records', (key) => writing.isAllowed(key)));

/** A damaged record as it was copied; undefined when it wasn't. */
export const readSecondCopy = (key: string): Promise<unknown> => readCopiedRecord(databaseName, key);

/** Whether this page found no such database, and made it from the second copy. */
export const isStoreRestored = (): boolean => isRestored(databaseName);

/**
 * For what a page can't save before it closes. Its writes are completed after that, unless they have to wait for others
 * of the same database: so it has its own.
 */
export const partingStore = createRetryingStore(
  openStore('quarlith-parting', 'records', (key) => writing.isAllowed(key)),
);

/**
 * For the rest of the page's life, these two stores take only the keys that `isKept` names. Other writes stay
 * unanswered, also those under way: the page is about to go, and nothing may report them as done or failed.
 */
export function closeStoreExcept(isKept: (key: string) => boolean): void {
  writing.isAllowed = isKept;
}
