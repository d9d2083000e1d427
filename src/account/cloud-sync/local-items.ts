/** The map items of this device, as cloud sync needs them. */
import { makeRandomId } from '../../core/random-id';
import { kvStore } from '../../core/storage/key-value-store';
import { findObject, mapObjects } from '../../objects/store/object-store';
import { isFromTak } from '../../objects/store/own-tak-ids';
import { isAllSaved, loadMapItems, persistMapItems } from '../../objects/store/persistence';
import { applyRemoteItem, removeRemoteObject } from '../../objects/store/remote-merge';
import { itemTombstones } from '../../objects/store/tombstones';
import { isSynced } from './cloud-item';
import type { SyncedItems } from './sync-cycle';

/** Lost with the database, and not in its second copy: the items that come back from there can be old. */
const databaseNameKey = 'quarlith_account_items';

export const localItems: SyncedItems = {
  async load() {
    await loadMapItems();
    return kvStore.updateItem<string>(databaseNameKey, (name) => name ?? makeRandomId());
  },
  ids: () => [...itemTombstones.entries().map(([id]) => id), ...mapObjects().map(({ id }) => String(id))],
  find(id) {
    const item = findObject(id);
    return item && isSynced(item) ? item : undefined;
  },
  /** Only its senders would tell that a TAK drawing is back. */
  deletedAt: (id) => (isFromTak(id) || itemTombstones.isByOthers(id) ? null : itemTombstones.get(id)),
  isLost: itemTombstones.isByOthers,
  bury: itemTombstones.bury,
  apply(record) {
    if (record.id && itemTombstones.isByOthers(record.id)) itemTombstones.unbury(record.id);
    applyRemoteItem({ ...record, syncedAt: Date.now() }, 'account');
  },
  remove: (id, time) => removeRemoteObject(id, 'account', time),
  save: async () => isAllSaved() || persistMapItems(),
};
