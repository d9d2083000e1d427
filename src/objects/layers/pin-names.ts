/** The names under which the map knows the images of point items. Items that look the same share one. */

import { moduleState } from '../../core/module-state';
import { normalizeHexColor } from '../store/item-colors';
import type { MapObject } from '../store/map-object';
import { kindOf } from '../store/object-kinds';
import { isPhotoDataUrl } from '../store/photo';
import { pointSymbols } from '../store/pin-catalog';

const symbolIds = new Set(pointSymbols.map(({ id }) => id));

/** Drawn in the item's colour; any other pin is a picture. */
export const isPointSymbol = (pin: string): boolean => symbolIds.has(pin);

export const pinIconOf = (type: string, pin?: string | null): string => pin || (kindOf(type).pin ?? 'pt_dot');

const colorDigits = (color: unknown): string => normalizeHexColor(color).slice(1).toLowerCase();

export function pinImageId(type: string, pin?: string | null, color?: string | null): string {
  const icon = pinIconOf(type, pin).replace(/[^\w-]/g, '');
  return isPointSymbol(icon) ? `pin-${icon}_c_${colorDigits(color)}` : `pin-${icon}`;
}

type PhotoPin = { photo: string; color: string; id: string | null };

const state = moduleState(() => ({
  /** The photo of each image that was named. */
  photos: new Map<string, string>(),
  /** Photos are megabytes long: each is looked at once, not at every redraw. */
  named: new WeakMap<object, PhotoPin>(),
}));

export const photoOfPin = (imageId: string): string | undefined => state.photos.get(imageId);

/** Reads some 4,000 characters of the photo, however long it is. */
export function photoPinImageId(photo: string, color: string): string {
  const step = Math.max(1, Math.floor(photo.length / 4096));
  let hash = 5381;
  for (let at = 0; at < photo.length; at += step) hash = (Math.imul(hash, 33) ^ photo.charCodeAt(at)) >>> 0;
  const id = `pin-photo-${hash.toString(36)}${photo.length.toString(36)}-${colorDigits(color)}`;
  state.photos.set(id, photo);
  return id;
}

/** Null for an item without a usable photo. */
export function itemPhotoPin(item: Pick<MapObject, 'photo'>, color: string): string | null {
  if (!item.photo) return null;
  const known = state.named.get(item);
  if (known?.photo === item.photo && known.color === color) return known.id;
  const id = isPhotoDataUrl(item.photo) ? photoPinImageId(item.photo, color) : null;
  state.named.set(item, { photo: item.photo, color, id });
  return id;
}
