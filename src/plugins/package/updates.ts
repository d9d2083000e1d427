/** What follows from the catalogue for the plugins that are installed. */
import { attempt } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { services } from '../../core/services';
import type { PluginEntry, PluginManager } from '../manager';
import type { PluginCatalogEntry } from './catalogue';
import { comparePluginVersions } from './manifest';

/** Answers the names of the plugins that it has turned off. A list without a plugin lifts what earlier ones said. */
export function applyRevocations(manager: PluginManager, ids: readonly string[]): string[] {
  const { flags } = manager;
  const stopped: string[] = [];
  for (const entry of manager.entries) {
    const { manifest, folder, runtime } = entry;
    if (!manifest || folder) continue;
    const [isRevoked, wasRevoked] = [ids.includes(manifest.id), flags.revoked(manifest.id)];
    if (isRevoked && (runtime?.running || !wasRevoked)) {
      manager.stop(entry); // whatever becomes of the mark: the storage can be full
      stopped.push(manifest.name);
    }
    if (isRevoked === wasRevoked) continue;
    void attempt('revoke-plugin', () => flags.revoke(manifest.id, isRevoked));
    if (!isRevoked && flags.enabled(manifest.id)) void manager.start(entry);
  }
  manager.onChange();
  return stopped;
}

/** The plugins that came from the catalogue follow it, and so do the maker's own. */
function followsCatalog({ origin, folder }: PluginEntry, { id, community }: PluginCatalogEntry): boolean {
  const { ownPluginPrefix } = services;
  const isOwn = ownPluginPrefix !== '' && id.startsWith(ownPluginPrefix);
  return !folder && (Boolean(origin?.catalog) || (!community && isOwn));
}

/** Answers what was updated, each with its version. The others go on as they are. */
export async function updateFromCatalog(
  manager: PluginManager,
  catalog: readonly PluginCatalogEntry[],
  log: (text: string) => void,
): Promise<string[]> {
  const { flags } = manager;
  const updated: string[] = [];
  for (const published of catalog) {
    const { id, name, version } = published;
    const entry = manager.find(id);
    const installed = entry?.manifest?.version ?? '';
    if (!entry || !version || comparePluginVersions(installed, version) >= 0) continue;
    if (!followsCatalog(entry, published) || flags.revoked(id)) continue;
    if (flags.hasTried(id, `${version} ${installed}`)) continue;
    try {
      const updatedEntry = await manager.update(published);
      if (!updatedEntry) continue;
      // The package can hold an older version than the catalogue says.
      flags.noteTried(id, `${version} ${updatedEntry.manifest?.version}`);
      updated.push(`${name} ${version}`);
    } catch (error) {
      log(`${name} could not be updated: ${errorText(error)}`);
    }
  }
  return updated;
}
