/** Photos of map items, kept inside them as data URLs. */
import type { MapObject } from './map-object';

const imageTypes = 'jpeg|jpg|png|webp|gif|avif|heic|heif';
const photoUrl = new RegExp(`^data:image/(${imageTypes});base64,[a-z0-9+/]+=*$`, 'i');
const embeddedPhoto = new RegExp(
  `!\\[[^\\]]*\\]\\(\\s*(data:image/(?:${imageTypes});base64,[a-z0-9+/]+=*)\\s*\\)`,
  'i',
);

export const isPhotoDataUrl = (value: unknown): value is string =>
  typeof value === 'string' && photoUrl.test(value.trim());

/** Photos are megabytes long: each is tested once. */
const tested = new WeakMap<object, { photo: string; isValid: boolean }>();

export function hasPhoto(item: Pick<MapObject, 'photo'>): boolean {
  const { photo } = item;
  if (!photo) return false;
  const known = tested.get(item);
  if (known?.photo === photo) return known.isValid;
  const isValid = isPhotoDataUrl(photo);
  tested.set(item, { photo, isValid });
  return isValid;
}

/** Older versions kept the photo as a Markdown image in the notes. True when it was moved. */
export function migrateEmbeddedPhoto(item: Pick<MapObject, 'photo' | 'desc'>): boolean {
  const [image, photo] = String(item.desc ?? '').match(embeddedPhoto) ?? [];
  if (!image || hasPhoto(item)) return false;
  Object.assign(item, { photo, desc: item.desc?.replace(image, () => '').trim() });
  return true;
}
