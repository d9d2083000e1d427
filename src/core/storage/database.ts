/** Key-value stores in the browser's database. `kvStore` is the one to use: it also survives a lost connection. */
import { type IDBPDatabase, type IDBPTransaction, openDB } from 'idb';
import { createListeners } from '../listeners';
import { moduleState } from '../module-state';
import { copyLater, hasCopy, readCopy, type StoreContent } from './second-copy/second-copy';

/** The records as one step sees them. */
export interface StoreStep {
  /** Null when the key is missing. */
  get<Value = unknown>(key: string): Promise<Value | null>;
  put(key: string, value: unknown): Promise<void>;
  remove(key: string): Promise<void>;
  keys(): Promise<string[]>;
}

export type StepMode = 'readonly' | 'readwrite' | 'lasting';

export interface KeyValueStore {
  /** Null when the key is missing. */
  getItem<Value = unknown>(key: string): Promise<Value | null>;
  setItem<Value>(key: string, value: Value): Promise<Value>;
  /** Reads and writes in one step, which no other page can come between. `change` must not wait for anything. */
  updateItem<Value>(key: string, change: (stored: Value | null) => Value): Promise<Value>;
  /**
   * Several reads and writes that happen together or not at all. `run` must wait for nothing but them. Steps that only
   * read don't wait for each other. A `lasting` one ends when the disk has what was written, for what the user can't
   * get again.
   */
  runStep<Result>(run: (step: StoreStep) => Promise<Result>, mode?: StepMode): Promise<Result>;
  removeItem(key: string): Promise<void>;
  keys(): Promise<string[]>;
  length(): Promise<number>;
  key(index: number): Promise<string | null>;
  clear(): Promise<void>;
  /** Ends at the first callback that returns a value, and gives that value. */
  iterate<Value, Result>(
    callback: (value: Value, key: string, position: number) => Result | undefined,
  ): Promise<Result | undefined>;
  createInstance(options: { name: string; storeName: string }): KeyValueStore;
}

const lostConnection = /connection to indexed database server lost|database connection is closing/i;

export function isDbConnectionLost(error: unknown): boolean {
  if (!error) return false;
  const { name, message } = error as Partial<Error>;
  const text = String(message ?? error);
  return lostConnection.test(text) || (name === 'InvalidStateError' && /database|transaction|connection/i.test(text));
}

/** Every store asked for so far, by database, so that one upgrade makes them all. */
const storeNames = new Map<string, Set<string>>();

const state = moduleState(() => ({
  connections: new Map<string, Promise<IDBPDatabase>>(),
  /** Databases that this page has made anew from their second copy. */
  restored: new Set<string>(),
}));

/** Told when the browser has closed a database by itself. It may have deleted it, with all that the site had stored. */
export const closingListeners = createListeners<[]>('database-closed');

export const isRestored = (name: string): boolean => state.restored.has(name);

type Upgrade = IDBPTransaction<unknown, string[], 'versionchange'>;
type WritableStore = IDBPTransaction<unknown, [string], 'readwrite'>['store'];

function fillStore(transaction: Upgrade, { storeName, records }: StoreContent): void {
  if (records.length === 0 || !transaction.objectStoreNames.contains(storeName)) return;
  const store = transaction.objectStore(storeName);
  for (const [key, value] of records) void store.put(value, key);
  state.restored.add(transaction.db.name);
}

async function openDatabase(name: string): Promise<IDBPDatabase> {
  const forget = () => state.connections.delete(name);
  const wanted = [...(storeNames.get(name) ?? [])];
  /** What a new database begins with; undefined until it has been looked for. */
  let first: { copy?: StoreContent } | undefined = hasCopy(name) ? undefined : {};
  const callbacks = {
    upgrade(database: IDBPDatabase, oldVersion: number, _: number | null, transaction: Upgrade) {
      if (oldVersion === 0 && !first) {
        transaction.done.catch(() => {});
        transaction.abort(); // it can't wait for the copy
        return;
      }
      for (const store of wanted) if (!database.objectStoreNames.contains(store)) database.createObjectStore(store);
      if (oldVersion === 0 && first?.copy) fillStore(transaction, first.copy);
    },
    // Another page adds a store and waits until this one lets go; the next operation opens the database again.
    blocking(_current: number, _blocked: number | null, event: IDBVersionChangeEvent) {
      (event.target as IDBDatabase).close();
      forget();
    },
    terminated() {
      forget();
      closingListeners.tell();
    },
  };
  let database = await openDB(name, undefined, callbacks).catch(async (error) => {
    if (first || error.name !== 'AbortError') throw error;
    first = { copy: await readCopy(name) };
    return openDB(name, undefined, callbacks);
  });
  while (!wanted.every((store) => database.objectStoreNames.contains(store))) {
    const next = database.version + 1;
    database.close();
    database = await openDB(name, next, callbacks).catch((error) => {
      // Another page was quicker.
      if (error.name === 'VersionError') return openDB(name, undefined, callbacks);
      throw error;
    });
  }
  return database;
}

function disconnect(name: string, database: IDBPDatabase): void {
  database.close();
  state.connections.delete(name);
}

async function connect(name: string, storeName: string): Promise<IDBPDatabase> {
  const opening = state.connections.get(name) ?? openDatabase(name);
  state.connections.set(name, opening);
  const database = await opening.catch((error) => {
    state.connections.delete(name);
    throw error;
  });
  if (database.objectStoreNames.contains(storeName)) return database;
  // The store was first asked for after the database had been opened.
  disconnect(name, database);
  return connect(name, storeName);
}

/** `accepts` is asked right before each write; a write that it refuses is never answered. */
export function openStore(name: string, storeName: string, accepts = (_key: string): boolean => true): KeyValueStore {
  storeNames.set(name, (storeNames.get(name) ?? new Set()).add(storeName));
  const use = async <Result>(run: (database: IDBPDatabase) => Promise<Result>) => {
    const database = await connect(name, storeName);
    try {
      return await run(database);
    } catch (error) {
      // The browser doesn't always tell that a connection is gone: the next operation must not meet it again.
      if (isDbConnectionLost(error)) disconnect(name, database);
      throw error;
    }
  };
  const changed = <Result>(result: Result, ...keys: string[]): Result => {
    copyLater(name, storeName, keys);
    return result;
  };
  const runStep: KeyValueStore['runStep'] = (run, mode = 'readwrite') =>
    use(async (database) => {
      // One that only reads refuses the writes by itself.
      const access = (mode === 'readonly' ? mode : 'readwrite') as 'readwrite';
      const durability = mode === 'lasting' ? 'strict' : 'default';
      const transaction = database.transaction(storeName, access, { durability });
      const { store, done } = transaction;
      const changedKeys: string[] = [];
      const step: StoreStep = {
        get: async (key) => (await store.get(key)) ?? null,
        async put(key, value) {
          changedKeys.push(key);
          await (accepts(key) ? store.put(value, key) : new Promise<never>(() => {}));
        },
        remove(key) {
          changedKeys.push(key);
          return store.delete(key);
        },
        keys: () => store.getAllKeys() as Promise<string[]>,
      };
      try {
        const [result] = await Promise.all([run(step), done]);
        return changed(result, ...changedKeys);
      } catch (error) {
        try {
          transaction.abort();
        } catch {
          // A write that failed has ended it already.
        }
        throw error;
      }
    });
  const write = (key: string, run: (store: WritableStore) => Promise<unknown>) =>
    use(async (database) => {
      const transaction = database.transaction(storeName, 'readwrite');
      const written = run(transaction.store);
      transaction.commit(); // the browser completes it also when the page closes now
      await Promise.all([written, transaction.done]);
      changed(undefined, key);
    });
  const keys = () => use((database) => database.getAllKeys(storeName) as Promise<string[]>);

  return {
    getItem: (key) => use(async (database) => (await database.get(storeName, key)) ?? null),
    async setItem(key, value) {
      await write(key, (store) => (accepts(key) ? store.put(value, key) : new Promise<never>(() => {})));
      return value;
    },
    updateItem: (key, change) =>
      runStep(async (step) => {
        const next = change(await step.get(key));
        await step.put(key, next);
        return next;
      }),
    runStep,
    removeItem: (key) => write(key, (store) => store.delete(key)),
    keys,
    length: () => use((database) => database.count(storeName)),
    key: async (index) => (await keys())[index] ?? null,
    clear: () => use((database) => database.clear(storeName)),
    async iterate(callback) {
      const [allKeys, values] = await use((database) => {
        const { store } = database.transaction(storeName);
        return Promise.all([store.getAllKeys() as Promise<string[]>, store.getAll()]);
      });
      for (const [position, key] of allKeys.entries()) {
        const result = callback(values[position], key, position);
        if (result !== undefined) return result;
      }
    },
    createInstance: (options) => openStore(options.name, options.storeName),
  };
}
