/**
 * The zip file of a map package. Its offline maps can have hundreds of megabytes: all goes from file to file, without
 * being in memory whole.
 */
import { BlobReader, BlobWriter, ZipWriter } from '@zip.js/zip.js';
import { makeRandomId } from '../../core/random-id';
import { documentLimit, listZipEntries, readZipEntry } from '../formats/kmz';
import { manifestPath, type PackageManifest, readPackageManifest, writePackageManifest } from './package-manifest';

const kinds = ['quarl', 'kml', 'kmz', 'gpx', 'geojson', 'cot', 'pmtiles', 'mbtiles'] as const;
export type EntryKind = (typeof kinds)[number];

/** Undefined for what isn't map data. */
export function packageEntryKind(path: string): EntryKind | undefined {
  const lower = path.toLowerCase();
  const ending = lower.split('.').at(-1);
  if (ending === 'xml') return lower.startsWith('manifest/') ? undefined : 'cot';
  return lower.includes('.') ? kinds.find((kind) => kind === ending) : undefined;
}

/** Packed already. */
const storedKinds: (EntryKind | undefined)[] = ['pmtiles', 'mbtiles', 'kmz'];

/** `files` are the entries by their paths. The manifest comes first and lists them. */
export async function buildMapPackageZip({
  uid = makeRandomId(),
  name,
  files,
}: {
  uid?: string;
  name: string;
  files: Map<string, string | Blob>;
}): Promise<Blob> {
  const manifest = writePackageManifest({ uid, name, entries: [...files.keys()] });
  // Android's zip stream refuses entries whose size only follows their content.
  const options = { useWebWorkers: false, dataDescriptor: false };
  const zip = new ZipWriter(new BlobWriter('application/zip'), options);
  for (const [path, content] of [[manifestPath, manifest] as const, ...files]) {
    const level = storedKinds.includes(packageEntryKind(path)) ? 0 : 6;
    await zip.add(path, new BlobReader(new Blob([content])), { level });
  }
  return zip.close();
}

export type PackageItem = {
  path: string;
  kind: EntryKind;
  /** Fails when there is more than a document can have. */
  readBytes(): Promise<Uint8Array<ArrayBuffer>>;
  /** Of any size. */
  readFile(): Promise<Blob>;
};

export async function readMapPackageZip(file: Blob): Promise<{ manifest: PackageManifest; items: PackageItem[] }> {
  const entries = await listZipEntries(file);
  const byPath = new Map(entries.map((entry) => [entry.filename, entry]));
  const manifestEntry = entries.find(({ filename }) => filename.toLowerCase() === manifestPath.toLowerCase());
  const text = manifestEntry ? new TextDecoder().decode(await readZipEntry(documentLimit, manifestEntry)) : '';
  const manifest = readPackageManifest(text);
  const listed = manifest.entries.length > 0 ? manifest.entries : [...byPath.keys()];
  const items = [...new Set(listed)].flatMap((path): PackageItem[] => {
    const entry = byPath.get(path);
    const kind = packageEntryKind(path);
    if (!entry || !kind) return [];
    return [
      {
        path,
        kind,
        readBytes: () => readZipEntry(documentLimit, entry),
        readFile: () => entry.getData(new BlobWriter()),
      },
    ];
  });
  return { manifest, items };
}
