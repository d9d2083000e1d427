import { kvStore } from '../../core/storage/key-value-store';
import { createPackageStore } from '../../plugins/package/store';
import { pluginManager } from '../../plugins/running';

/** Only who has installed plugins waits for what runs them. */
export async function startPlugins(): Promise<void> {
  const ids = await createPackageStore(kvStore).keys();
  if (ids.length > 0) await pluginManager();
}
