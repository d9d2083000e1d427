/** The fields of an item that leave the page's memory, in one order, and where each goes. */
import type { MapObject } from './map-object';
import { hasPhoto } from './photo';

/** The device's storage, other members of the team, and the user's account. */
export type FieldUse = 'saved' | 'peers' | 'cloud';

const everywhere: FieldUse[] = ['saved', 'peers', 'cloud'];

const fieldUses: [field: keyof MapObject, uses: FieldUse[]][] = [
  ['id', everywhere],
  ['type', everywhere],
  ['name', everywhere],
  ['desc', everywhere],
  ['color', everywhere],
  ['visible', everywhere],
  ['sar', everywhere],
  ['clue', everywhere],
  ['pinIcon', everywhere],
  ['iconSize', everywhere],
  ['createdAt', everywhere],
  ['updatedAt', everywhere],
  ['startedAt', ['saved', 'cloud']],
  ['endedAt', ['saved', 'cloud']],
  ['fillOpacity', everywhere],
  ['rings', everywhere],
  ['spacing', everywhere],
  ['bearing', everywhere],
  ['customRadii', everywhere],
  ['thickness', everywhere],
  ['b1', everywhere],
  ['b2', everywhere],
  ['outer', everywhere],
  ['inner', everywhere],
  ['radius', ['saved']],
  ['latlng', everywhere],
  ['latlngs', everywhere],
  ['folderId', everywhere],
  ['takUid', ['saved', 'peers']],
  ['takType', ['saved', 'peers']],
  ['photo', ['saved']],
];

const fieldsFor = (use: FieldUse) => fieldUses.filter(([, uses]) => uses.includes(use)).map(([field]) => field);
const fields = { saved: fieldsFor('saved'), peers: fieldsFor('peers'), cloud: fieldsFor('cloud') };

/** The part of the item for this use. Its lists and blocks are the item's own. */
export function pickFields(item: MapObject, use: FieldUse): Partial<MapObject> {
  const record: Record<string, unknown> = {};
  for (const field of fields[use]) if (item[field] !== undefined) record[field] = item[field];
  if (record.photo !== undefined && !hasPhoto(item)) delete record.photo;
  return record;
}
