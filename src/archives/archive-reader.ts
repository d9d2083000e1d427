/**
 * Opens archives for reading, and mounts them for the map: the renderer asks for `pmtiles://` and the archive's file name,
 * and one protocol answers from the mounted readers.
 */
import type { AddProtocolAction } from 'maplibre-gl';
import { FileSource, type Header, PMTiles, Protocol, type Source } from 'pmtiles';
import { recordError } from '../core/error-log';
import { errorText } from '../core/error-text';
import { formatBytes } from '../core/format-bytes';
import { formatNumber } from '../core/i18n/locale-formatting';
import { moduleState } from '../core/module-state';
import { archiveFileSize, openPrivateFile } from './archive-files';
import { findArchive, getArchive } from './archive-list';
import { type ArchiveRecord, storageOf } from './archive-record';
import { BridgeByteSource, contentRangeTotal, NamedFetchSource, probeRange } from './byte-sources';
import { DirectoryCache } from './directory-cache';
import { nativeArchiveUrl } from './native-archive-store';
import { ownStorageError } from './own-storage-error';
import { contentLimit, unpackUpTo } from './unpack';

/** What is mounted from a server has no more of a record than its name. */
export type MountedArchive = { record: Pick<ArchiveRecord, 'fileName'>; pmtiles: PMTiles };
export type OpenArchive = { record: ArchiveRecord; pmtiles: PMTiles };
export type ArchiveReadPath = 'bridge' | 'http';

type Renderer = { addProtocol?(scheme: string, load: AddProtocolAction): void };

/** Several megabytes over a weak connection, in ms. */
const wholeArchiveLimit = 300_000;

const state = moduleState(() => ({
  protocol: undefined as Protocol | undefined,
  isRegistered: false,
  mounted: new Map<string, MountedArchive>(),
  readPath: 'bridge' as ArchiveReadPath,
  /** Archives that are read whole, by key. */
  whole: new Map<string, Promise<string>>(),
}));

export function sharedPmtilesProtocol(): Protocol {
  state.protocol ??= new Protocol();
  return state.protocol;
}

export function registerPmtilesProtocol(renderer: Renderer): void {
  if (state.isRegistered || !renderer.addProtocol) return;
  renderer.addProtocol('pmtiles', loadTile);
  state.isRegistered = true;
}

const loadTile: AddProtocolAction = async (request, aborter) => {
  const load: AddProtocolAction = sharedPmtilesProtocol().tile;
  const answer = await load(request, aborter);
  // An image that the archive lacks: at the status 404, the renderer stretches the tile's parent over the gap.
  if (!answer.data) throw Object.assign(new Error('tile not in the archive'), { status: 404 });
  return answer;
};

/** Saved archives by id, those on a server by their key. */
export const mountedArchives = (): Map<string, MountedArchive> => state.mounted;

export const getArchiveReadPath = (): ArchiveReadPath => state.readPath;

/** From now on, the map's tiles of this archive come from this reader. */
export function mountReader(key: string, archive: MountedArchive): void {
  sharedPmtilesProtocol().add(archive.pmtiles);
  state.mounted.set(key, archive);
}

/** How native archives are read: through the shell's plugin, or over its local route. They are opened anew. */
export function setArchiveReadPath(mode: string): ArchiveReadPath {
  state.readPath = mode === 'http' ? 'http' : 'bridge';
  state.mounted.clear();
  return state.readPath;
}

const openReader = (source: Source): PMTiles => new PMTiles(source, new DirectoryCache(), unpackUpTo(contentLimit));

/** Reads nothing yet. Of a private file, the reader sees the content of this moment. */
export async function openRecordReader(record: Pick<ArchiveRecord, 'fileName' | 'storage'>): Promise<PMTiles> {
  const { fileName } = record;
  if (storageOf(record) === 'opfs') return openReader(new FileSource(await openPrivateFile(fileName)));
  const isOverHttp = state.readPath === 'http';
  return openReader(
    isOverHttp ? new NamedFetchSource(nativeArchiveUrl(fileName), fileName) : new BridgeByteSource(fileName),
  );
}

export async function openArchiveReader(id: string): Promise<OpenArchive> {
  const record = await getArchive(id);
  return { record, pmtiles: await openRecordReader(record) };
}

const tileUrlOf = (key: string): string => `pmtiles://${key}`;

/**
 * Opens an archive for drawing. One that is shorter than its own header says is refused, with the reason for the user:
 * the map would be blank.
 */
export async function mountArchive(id: string): Promise<OpenArchive & { tileUrl: string }> {
  const archive = (state.mounted.get(id) as OpenArchive | undefined) ?? (await openForDrawing(id));
  return { ...archive, tileUrl: tileUrlOf(archive.record.fileName) };
}

async function openForDrawing(id: string): Promise<OpenArchive> {
  const archive = await openArchiveReader(id).catch(async (error) => {
    throw (error as Error).name === 'NotFoundError' ? await missingError(id, error) : error;
  });
  try {
    await refuseShortFile(archive);
  } catch (error) {
    const failure = unreadableError(archive.record, error);
    recordError(failure, 'archive-unreadable');
    throw failure;
  }
  mountReader(id, archive);
  return archive;
}

/** The length of the file that the header describes. */
export const declaredArchiveBytes = (header: Partial<Header> | null | undefined): number =>
  Math.max(
    (header?.rootDirectoryOffset ?? 0) + (header?.rootDirectoryLength ?? 0),
    (header?.jsonMetadataOffset ?? 0) + (header?.jsonMetadataLength ?? 0),
    (header?.leafDirectoryOffset ?? 0) + (header?.leafDirectoryLength ?? 0),
    (header?.tileDataOffset ?? 0) + (header?.tileDataLength ?? 0),
  );

async function refuseShortFile({ record, pmtiles }: OpenArchive): Promise<void> {
  const declared = declaredArchiveBytes(await pmtiles.getHeader());
  const size = await measureArchive(record);
  if (size === null || size >= declared) return;
  throw new Error(
    `it is ${formatBytes(declared - size)} short — ${formatNumber(size)} bytes against the ${formatNumber(declared)} its own header points at, so every read past the end of it is refused`,
  );
}

async function measureArchive(record: ArchiveRecord): Promise<number | null> {
  const size = await archiveFileSize(record).catch(() => null);
  if (size !== null || storageOf(record) === 'opfs') return size;
  const probe = await probeRange(nativeArchiveUrl(record.fileName), 0, 0);
  return 'error' in probe ? null : contentRangeTotal(probe.contentRange);
}

async function missingError(id: string, cause: unknown): Promise<Error> {
  const record = await findArchive(id).catch(() => null);
  const name = record?.name ? `"${record.name}"` : 'This saved map';
  const message = `${name} has lost its map file, so it cannot be drawn. Delete it in Saved maps and download the area again.`;
  return ownStorageError('ArchiveMissingError', message, cause);
}

function unreadableError(record: ArchiveRecord, cause: unknown): Error {
  const isNative = storageOf(record) === 'native';
  const place = isNative ? `native storage (${nativeArchiveUrl(record.fileName)})` : 'browser storage (OPFS)';
  const reason = errorText(cause);
  const message = `"${record.name}" could not be read back from ${place}: ${reason}. The map would have drawn blank. Run Settings ▸ Map Data ▸ Check saved maps for details.`;
  return ownStorageError('ArchiveUnreadableError', message, cause);
}

/** For whoever deletes the archive. */
export function forgetMountedArchive(id: string): void {
  state.mounted.delete(id);
}

/** Reads an archive on a server in parts. Gives the address of its tiles for the renderer. */
export async function mountRemoteArchive(url: string, key: string): Promise<string> {
  if (!state.mounted.has(key)) {
    const pmtiles = openReader(new NamedFetchSource(url, key));
    await pmtiles.getHeader();
    mountReader(key, { record: { fileName: key }, pmtiles });
  }
  return tileUrlOf(key);
}

/**
 * Keeps an archive that comes with the app in memory: the service worker's copy can't be read in parts. Gives the address of
 * its tiles for the renderer. After a failure the next call tries again.
 */
export function mountWholeArchive(url: string, key: string): Promise<string> {
  const opening = state.whole.get(key) ?? openWhole(url, key);
  state.whole.set(key, opening);
  opening.catch(() => state.whole.delete(key));
  return opening;
}

async function openWhole(url: string, key: string): Promise<string> {
  const response = await fetch(url, { signal: AbortSignal.timeout(wholeArchiveLimit) });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const pmtiles = openReader(new FileSource(new File([await response.blob()], key)));
  await pmtiles.getHeader();
  mountReader(key, { record: { fileName: key }, pmtiles });
  return tileUrlOf(key);
}
