/** Brings PMTiles files into the saved archives: those of the user, and those that come with the app. */

import { describeArchive, refuseOtherFile } from '../../archives/archive-description';
import { archiveFileSize } from '../../archives/archive-files';
import { openRecordReader } from '../../archives/archive-reader';
import type { ArchiveKind, ArchiveRecord } from '../../archives/archive-record';
import type { Bytes } from '../../archives/join-bytes';
import { type ArchiveFile, saveNewArchive, tidyArchiveName } from '../../archives/new-archive';
import { archiveFlagStore } from '../../archives/offline-stores';
import { fillFile } from '../../archives/write-files';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { makeRandomId } from '../../core/random-id';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';

/** A picked file, or a download. */
export type ImportSource = Pick<File, 'name' | 'size' | 'stream'>;
/**
 * A given `name` or `kind` wins over what the file itself says. `stop` ends an import that is
 * under way.
 */
export type ImportOptions = { name?: string; bundled?: boolean; kind?: ArchiveKind; stop?: AbortSignal };
type ImportProgress = (bytes: number, total: number) => void;

/**
 * Streams the source into a new file under a fresh random id, then reads that finished file back
 * to describe it. The record is returned from inside the `saveNewArchive` callback, so a refusal
 * at any step rejects before there is a record to save.
 */
export async function importPmtilesFile(
  source: ImportSource,
  onProgress?: ImportProgress,
  { name, bundled = false, kind, stop }: ImportOptions = {},
): Promise<ArchiveRecord> {
  const id = makeRandomId();
  return saveNewArchive(id, async (file) => {
    const streamed = await fillFile(file.handle, source.stream(), (part, position) => {
      // Looked at once for each part, so an abort takes effect when the next part arrives. It
      // comes first, so that no progress is told after a stop.
      stop?.throwIfAborted();
      // Only the first part can hold the start of the file, which is where its kind shows.
      if (position === 0) refuseOtherStart(part);
      onProgress?.(position + part.length, source.size);
    });
    // The size that storage reports is preferred. Where it can't be read, or is null, the count of
    // streamed bytes stands in.
    const size = (await archiveFileSize(file).catch(() => null)) ?? streamed;
    const description = await readArchive(file, size);
    return {
      ...description,
      name: name || tidyArchiveName((source.name ?? '').replace(/\.pmtiles$/i, '')) || `Archive ${id.slice(0, 6)}`,
      kind: kind ?? (description.sourceMeta?.kind === 'dem' ? 'dem' : 'tiles'),
      bundled,
    };
  });
}

/** So that nobody waits for the end of a file of another kind. */
function refuseOtherStart(start: Bytes): void {
  try {
    // A first part of, say, 10 bytes is too short to judge and passes here; `readArchive` still
    // decides in the end.
    if (start.length >= 16) refuseOtherFile(start); // else the finished file is looked at
  } catch (error) {
    throw invalidError(error);
  }
}

/**
 * Both the early look and the final one fail with this same message, and the first error stays
 * reachable as the cause.
 */
const invalidError = (cause: unknown): Error =>
  new Error(`Not a valid PMTiles archive: ${errorText(cause)}`, { cause });

async function readArchive({ fileName, storage }: ArchiveFile, size: number) {
  try {
    const reader = await openRecordReader({ fileName, storage });
    const description = await describeArchive(reader, size);
    await reader.getHeader(); // refuses what could not be drawn
    return description;
  } catch (error) {
    throw invalidError(error);
  }
}

// Archives that come with the app

export type BundledProgress = { key: string; phase: 'fetching' } | { key: string; phase: 'importing'; size: number };
type BundledArchive = { key: string; url: string; name?: string; kind?: ArchiveKind };

const stampKey = 'quarlith_bundled_done';
const manifestLimit = 15_000; // ms
const fetchLimit = 10 * 60_000; // ms

/** Each is imported once for ever. The stamp, the app's version, spares later starts the look at the list. */
export async function bootstrapBundledArchives(
  base = 'maps',
  onProgress?: (progress: BundledProgress) => void,
  { stamp }: { stamp?: string } = {},
): Promise<ArchiveRecord[]> {
  // Without a stamp the list is fetched on each call, and only the flags of the single archives
  // prevent a second import.
  if (stamp && readLocalText(stampKey) === stamp) return [];
  // A base of "maps" and one of "maps/" both lead to "maps/manifest.json".
  const entries = await fetchManifest(`${base.replace(/\/$/, '')}/manifest.json`);
  // No stamp is written here, so a start without a connection asks again next time. An empty list
  // is different: it runs through the loop and is stamped.
  if (!entries) return [];
  const imported: ArchiveRecord[] = [];
  let hasFailed = false;
  for (const entry of entries) {
    // An entry without a key or url is passed over and doesn't count as a failure, so it doesn't
    // hold back the stamp.
    if (!entry?.key || !entry.url) continue;
    try {
      const record = await importBundled(entry, onProgress);
      if (record) imported.push(record);
    } catch (error) {
      console.warn('[archives] bootstrap failed for', entry.key, error);
      // One failure doesn't stop the entries after it, but it keeps the stamp unwritten. The next
      // start then goes through the list again, and the flags spare what was already imported.
      hasFailed = true;
    }
  }
  if (stamp && !hasFailed) writeLocalText(stampKey, stamp);
  return imported;
}

/** Null when there is no list. */
async function fetchManifest(url: string): Promise<BundledArchive[] | null> {
  try {
    const response = await fetch(url, { cache: 'no-cache', signal: AbortSignal.timeout(manifestLimit) });
    if (!response.ok) return null;
    const { archives } = await response.json();
    // A list that was answered but holds no array counts as empty, not as absent, so the caller
    // may stamp it.
    return Array.isArray(archives) ? archives : [];
  } catch {
    return null;
  }
}

/** Null when it was imported before. */
async function importBundled(
  { key, url, name, kind }: BundledArchive,
  onProgress?: (progress: BundledProgress) => void,
): Promise<ArchiveRecord | null> {
  const flag = `bootstrapped:${key}`;
  // A flag that can't be read counts as not set.
  if (await archiveFlagStore.getItem(flag).catch(() => null)) return null;
  onProgress?.({ key, phase: 'fetching' });
  const response = await fetch(url, { cache: 'force-cache', signal: AbortSignal.timeout(fetchLimit) });
  if (!response.ok) throw new Error(`bundled fetch failed: ${url} (${response.status})`);
  const body = await response.blob();
  onProgress?.({ key, phase: 'importing', size: body.size });
  // "maps/alps.pmtiles" gives "alps.pmtiles"; a url that ends in a slash gives the key instead.
  // The import uses this name only when the entry has none.
  const file = new File([body], url.split('/').pop() || `${key}.pmtiles`);
  const record = await importPmtilesFile(file, undefined, { name, kind, bundled: true });
  // Set only after the archive is saved, so a fetch or import that failed is tried again.
  await archiveFlagStore.setItem(flag, { id: record.id, importedAt: record.importedAt });
  console.log('[archives] bootstrapped bundled archive:', record.name, `(${formatBytes(record.size)})`);
  return record;
}
