/** What only this device has of an item: copies from other devices come without it. */
import type { MapObject, NewMapObject } from './map-object';

const ownFields = ['photo', 'startedAt', 'endedAt'] as const;

/** What a copy lacks of it. */
export const missingOwnFields = (copy: Partial<NewMapObject>, item: Partial<MapObject>): Partial<MapObject> =>
  Object.fromEntries(ownFields.filter((field) => item[field] && !copy[field]).map((field) => [field, item[field]]));
