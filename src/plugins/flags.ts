/** The small texts of plugins in the browser's local storage: what they store, and what the user has decided on them. */
import { restoreLastingTexts, writeLastingText } from '../core/storage/lasting-text';
import { localKeys, readLocalText } from '../core/storage/local-text';
import type { FlagStore } from './engine/host-services';
import { type PluginManifest, pluginConsentStamp } from './package/manifest';

function write(key: string, text: string | null): void {
  if (!writeLastingText(key, text)) throw new DOMException('The storage is full.', 'QuotaExceededError');
}

/** Nobody can get these texts again, so a killed browser must not lose them. */
export async function createLocalFlagStore(): Promise<FlagStore> {
  await restoreLastingTexts();
  return { getItem: readLocalText, setItem: write, removeItem: (key) => write(key, null), keys: localKeys };
}

type Flag = 'enabled' | 'consent' | 'revoked' | 'tried';
const flags: Flag[] = ['enabled', 'consent', 'revoked', 'tried'];

/** What is decided on each plugin, by its id. */
export class PluginFlags {
  #store: FlagStore;

  constructor(store: FlagStore) {
    this.#store = store;
  }

  #read = (flag: Flag, id: string): string | null => this.#store.getItem(`quarlith.plugins.${flag}.${id}`);

  #write(flag: Flag, id: string, text: string | null): void {
    const key = `quarlith.plugins.${flag}.${id}`;
    if (text === null) this.#store.removeItem(key);
    else this.#store.setItem(key, text);
  }

  /** Null when the user has never said. */
  switchOf = (id: string): string | null => this.#read('enabled', id);
  enabled = (id: string): boolean => this.switchOf(id) !== 'false';
  enable = (id: string, isOn: boolean): void => this.#write('enabled', id, String(isOn));

  /** Whether the user has allowed all that the plugin asks for now. */
  consented = (manifest: PluginManifest): boolean =>
    manifest.permissions.length === 0 || this.#read('consent', manifest.id) === pluginConsentStamp(manifest);
  grant = (manifest: PluginManifest): void => this.#write('consent', manifest.id, pluginConsentStamp(manifest));

  /** Taken down from the community's list. */
  revoked = (id: string): boolean => this.#read('revoked', id) === 'true';
  revoke = (id: string, isRevoked: boolean): void => this.#write('revoked', id, isRevoked ? 'true' : null);

  /** An update that left the plugin older than the catalogue says isn't made again. */
  hasTried = (id: string, versions: string): boolean => this.#read('tried', id) === versions;
  noteTried = (id: string, versions: string): void => this.#write('tried', id, versions);

  forget(id: string): void {
    for (const flag of flags) this.#write(flag, id, null);
  }
}
