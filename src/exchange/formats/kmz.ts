/** A KMZ file is a zip archive with KML documents and their pictures. */
import { BlobReader, type Entry, type FileEntry, Uint8ArrayReader, ZipReader } from '@zip.js/zip.js';
import { joinBytes } from '../../archives/join-bytes';
import { refuseLongerThan } from '../../archives/unpack';
import { markForTranslation } from '../../core/i18n/translation';
import type { Reading } from './read-items';
import { readKmlDocument } from './read-kml';
import { decodeXml } from './xml';

/** Two megabytes can hold gigabytes. */
export const documentLimit = 256 * 1024 * 1024;

const damaged = markForTranslation('This file is damaged or incomplete');

/**
 * The first document in the archive, and those that it leads to: many programs write one for each layer. `limit` is for all
 * of them together.
 */
export async function readKmz(file: Blob, limit = documentLimit): Promise<Reading> {
  const entries = (await listZipEntries(file)).filter(({ filename }) => /\.kml$/i.test(filename));
  const documents = new Map(entries.map((entry) => [entry.filename, entry]));
  if (entries.length === 0) throw new Error(markForTranslation('No .kml found inside the .kmz'));
  const whole: Reading = { items: [], isPartial: false };
  const paths = new Set([entries[0].filename]); // grows while it is gone through
  let length = 0;
  for (const path of paths) {
    const entry = documents.get(path);
    if (!entry) {
      whole.isPartial = true; // on the internet, or missing
      continue;
    }
    const bytes = await readZipEntry(limit, entry, length);
    length += bytes.length;
    const { reading, links } = readKmlDocument(decodeXml(bytes));
    for (const item of reading.items) whole.items.push(item);
    whole.isPartial ||= reading.isPartial;
    for (const link of links) paths.add(resolveLink(link, path));
  }
  return whole;
}

/** The path in the archive of what a document links to; the whole address of what is elsewhere. */
function resolveLink(link: string, from: string): string {
  const archive = 'http://archive/';
  try {
    const { href, origin, pathname } = new URL(link, archive + from.split('/').map(encodeURIComponent).join('/'));
    return origin === new URL(archive).origin ? decodeURIComponent(pathname.slice(1)) : href;
  } catch {
    return link;
  }
}

/** In bytes. Larger archives stay in their file, in which each look takes milliseconds: some have thousands of documents. */
const mostInMemory = 32 * 1024 * 1024;

/** The files and folders in a zip archive. `tolerant` leaves it to the caller to refuse names such as `../a`. */
export async function listAllZipEntries(file: Blob, filenameValidation?: 'tolerant'): Promise<Entry[]> {
  const isSmall = file.size <= mostInMemory;
  const reader = isSmall ? new Uint8ArrayReader(new Uint8Array(await file.arrayBuffer())) : new BlobReader(file);
  return new ZipReader(reader, { useWebWorkers: false, checkSignature: true, filenameValidation }).getEntries();
}

/** The files in a zip archive. */
export async function listZipEntries(file: Blob): Promise<FileEntry[]> {
  const entries = await listAllZipEntries(file).catch(() => {
    throw new Error(damaged);
  });
  return entries.filter((entry): entry is FileEntry => !entry.directory);
}

/** `before` are the bytes that others have taken of the limit. */
export async function readZipEntry(limit: number, entry: FileEntry, before = 0): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let length = before;
  const output = new WritableStream<Uint8Array<ArrayBuffer>>({
    write(chunk) {
      length += chunk.length;
      refuseLongerThan(limit, length);
      chunks.push(chunk);
    },
  });
  await entry.getData(output).catch((error) => {
    refuseLongerThan(limit, length); // a small entry fails otherwise after it
    throw entry.encrypted ? error : new Error(damaged, { cause: error });
  });
  return joinBytes(chunks);
}
