/** A KMZ file is a zip archive with a KML document and its pictures. */
import { BlobReader, type Entry, type FileEntry, ZipReader } from '@zip.js/zip.js';
import { joinBytes } from '../../archives/join-bytes';
import { refuseLongerThan } from '../../archives/unpack';
import { markForTranslation } from '../../core/i18n/translation';

/** Two megabytes can hold gigabytes. */
export const documentLimit = 256 * 1024 * 1024;

/** The first KML document in the archive. */
export async function readKmzEntry(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const entry = (await listZipEntries(file)).find(({ filename }) => /\.kml$/i.test(filename));
  if (!entry) throw new Error(markForTranslation('No .kml found inside the .kmz'));
  return readZipEntry(documentLimit, entry);
}

/** The files and folders in a zip archive. `tolerant` leaves it to the caller to refuse names such as `../a`. */
export const listAllZipEntries = (file: Blob, filenameValidation?: 'tolerant'): Promise<Entry[]> =>
  new ZipReader(new BlobReader(file), { useWebWorkers: false, checkSignature: true, filenameValidation }).getEntries();

/** The files in a zip archive. */
export async function listZipEntries(file: Blob): Promise<FileEntry[]> {
  const entries = await listAllZipEntries(file).catch(() => {
    throw new Error(markForTranslation('This file is damaged or incomplete'));
  });
  return entries.filter((entry): entry is FileEntry => !entry.directory);
}

export async function readZipEntry(limit: number, entry: FileEntry): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  const output = new WritableStream<Uint8Array<ArrayBuffer>>({
    write(chunk) {
      length += chunk.length;
      refuseLongerThan(limit, length);
      chunks.push(chunk);
    },
  });
  await entry.getData(output);
  return joinBytes(chunks);
}
