/** Map items as the account service keeps them: the newer version of an item wins, and a deletion is a version too. */
import { hashText } from '../../core/hash-text';
import { isRecord } from '../../core/is-record';
import type { MapObject, ObjectId } from '../../objects/store/map-object';
import { pickFields } from '../../objects/store/object-fields';
import { isFromTak } from '../../objects/store/own-tak-ids';

export type CloudSyncItem = {
  id: string;
  /** The version, in milliseconds since 1970. */
  updatedAt: number;
  data?: Partial<MapObject>;
  deleted?: true;
};

/** What came from TAK belongs to its senders, and what has no place is on no map. */
export const isSynced = ({ id, latlng, latlngs }: MapObject): boolean =>
  !isFromTak(id) && Boolean(latlng || latlngs?.length);

export const toCloudItemData = (item: MapObject): Partial<MapObject> => pickFields(item, 'cloud');

export const hashCloudItem = hashText;

export const hashOf = (item: MapObject): string => hashCloudItem(JSON.stringify(toCloudItemData(item)));

export const timeOf = (item?: Pick<MapObject, 'updatedAt'>): number => Number(item?.updatedAt) || 0;

const isId = (value: unknown): value is ObjectId =>
  typeof value === 'number' || (typeof value === 'string' && value !== '');

/** Of what the service answers. Entries that nobody can use are left out. */
export const readCloudItems = (list: unknown): CloudSyncItem[] =>
  (Array.isArray(list) ? list : []).flatMap((entry): CloudSyncItem[] => {
    if (!isRecord(entry) || !isId(entry.id) || !Number.isFinite(entry.updatedAt)) return [];
    const version = { id: String(entry.id), updatedAt: entry.updatedAt as number };
    if (entry.deleted === true) return [{ ...version, deleted: true }];
    return isRecord(entry.data) ? [{ ...version, data: entry.data }] : [];
  });
