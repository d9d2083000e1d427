import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { pinCatalogIds } from '../store/pin-catalog';
import { itemPhotoPin, photoOfPin, photoPinImageId, pinImageId } from './pin-names';

test.each([
  ['marker', 'pt_ring', '#EF4444', 'pin-pt_ring_c_ef4444'],
  ['marker', 'pt_dot', '#f00', 'pin-pt_dot_c_ff0000'],
  ['waypoint', null, '#2563eb', 'pin-pt_dot_c_2563eb'],
  ['marker', 'flag', '#2563eb', 'pin-flag'],
  ['clue', '', null, 'pin-alert'],
  ['marker', '../x y', null, 'pin-xy'],
])('a %s with the pin %s in %s has the image %s', (type, pin, color, id) => {
  expect(pinImageId(type, pin, color)).toBe(id);
});

test('a photo pin is named after its photo and colour, and another photo gives another name', () => {
  const photo = 'data:image/png;base64,aaaa';
  const item = { photo };
  const id = itemPhotoPin(item, '#EF4444');
  expect(id).toBe(photoPinImageId(photo, '#ef4444'));
  expect(id).toMatch(/^pin-photo-[0-9a-z]+-ef4444$/);
  expect(photoOfPin(String(id))).toBe(photo);
  item.photo = 'data:image/png;base64,aaab';
  expect(itemPhotoPin(item, '#EF4444')).not.toBe(id);
  item.photo = 'https://example.com/photo.png';
  expect(itemPhotoPin(item, '#EF4444')).toBeNull();
});

test('both sets have a picture of every pin', () => {
  const files = pinCatalogIds.flatMap((id) => [`public/icons/pins/${id}.svg`, `public/icons/pins-hv/${id}.svg`]);
  expect(files.filter((file) => !existsSync(file))).toEqual([]);
  expect(files).toHaveLength(100);
});
