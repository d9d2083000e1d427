/** The tiles of a saved map as a source of a style. */
import type { VectorSourceSpecification } from 'maplibre-gl';
import type { RegisteredArchive } from '../renderer/registered-archives';

/** Credits come from imported files and often hold links: only their words are kept. */
export const plainText = (markup: unknown): string =>
  typeof markup === 'string'
    ? markup
        .replace(/<[^>]*>?/g, '')
        .replace(/&copy;/g, '©')
        .replace(/&amp;/g, '&')
        .trim()
    : '';

/**
 * For layers and sources that an imported file names. With the names of the app's own it would keep those, such as the
 * user's pins, off the map.
 */
export const strangersName = (name: unknown): string => `map-${name}`;

export const archiveSource = (archive: RegisteredArchive, usualCredit = ''): VectorSourceSpecification => ({
  type: 'vector',
  url: archive.tileUrl,
  attribution: plainText(archive.record.attribution) || usualCredit,
});
