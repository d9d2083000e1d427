/*
 * Looks under `public`, from the working directory, for each key's picture and names the keys
 * without a file.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { getLayerThumbnail } from './icons';
import { layerThumbnails } from './layer-thumbnails';

test('every layer picture is there', () => {
  const missing = [...layerThumbnails.keys()].filter((key) => !existsSync(`public${getLayerThumbnail(key)}`));
  expect(missing).toEqual([]);
});
