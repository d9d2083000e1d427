/** What is kept of an installed plugin. */
import type { KeyValueStore } from '../../core/storage/key-value-store';
import type { CatalogOrigin } from './catalogue';
import type { PluginFiles } from './reader';

export type PluginPackageRecord = {
  files: PluginFiles;
  /** Milliseconds since 1970. */
  installedAt: number;
  /** Null for a plugin that the user got elsewhere. */
  origin: CatalogOrigin | null;
};

export type PackageStore = {
  getItem(id: string): Promise<PluginPackageRecord | null>;
  setItem(id: string, record: PluginPackageRecord): Promise<unknown>;
  removeItem(id: string): Promise<void>;
  keys(): Promise<string[]>;
};

export const createPackageStore = (store: KeyValueStore): PackageStore =>
  store.createInstance({ name: 'quarlith-plugins', storeName: 'packages' });
