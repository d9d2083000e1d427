/** Where everybody hears which map items have changed. */
import { createListeners } from '../../core/listeners';
import { noteChange } from './item-journal';
import type { MapObject, ObjectId } from './map-object';

/** `tak` for a TAK link, `mesh` for the local TAK network, `account` for cloud sync, or the id of the peer who sent it. */
export type MergeSource = string;

export type ItemChange = {
  /** Changed or added. */
  changed: readonly MapObject[];
  removed: readonly { id: ObjectId; time: number }[];
  /** `storage` for what another page of the app has saved, and for what is read at the start. */
  from: 'here' | 'storage' | { link: MergeSource };
  /** Only the user's own devices see it, such as which folder an item is in. */
  isOwn: boolean;
};

export const itemFeed = createListeners<[ItemChange]>('item-feed');

/** For the functions of this folder, once for each change. One of folders and periods alone goes to the journal only. */
export function tellItems({
  changed = [],
  removed = [],
  from = 'here',
  isOwn = false,
}: Partial<ItemChange> = {}): void {
  if (from !== 'storage') noteChange(changed, removed);
  if (changed.length + removed.length > 0) itemFeed.tell({ changed, removed, from, isOwn });
}
