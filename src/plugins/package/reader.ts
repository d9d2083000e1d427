/** Reads the files of a plugin from a package, which is a zip archive, or from the folder of someone who writes one. */
import type { FileEntry } from '@zip.js/zip.js';
import type { Bytes } from '../../archives/join-bytes';
import { TooLongError } from '../../archives/unpack';
import { encodeBase64 } from '../../core/base64';
import { markForTranslation } from '../../core/i18n/translation';
import { listAllZipEntries, readZipEntry } from '../../exchange/formats/kmz';
import { isPluginRelativePath, manifestName, type ParsedManifest, parsePluginManifest } from './manifest';

/** By path. Images are data URLs. */
export type PluginFiles = Readonly<Record<string, string>>;

/** In bytes: of all files of a package together, and of each file in a folder. */
export const largestPackage = 32 * 1024 * 1024;

/** Of a plugin whose files these are. */
export const readManifest = (files: PluginFiles): ParsedManifest =>
  Object.hasOwn(files, manifestName)
    ? parsePluginManifest(files[manifestName])
    : { manifest: null, errors: ['No plugin.json'], warnings: [] };

const textFile = /\.(m?js|json|txt|md|svg|geojson|csv|css|html|xml|kml|gpx)$/i;
const imageTypes = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
]);

/** Null for a file that plugins have no use for. */
export async function decodePluginFile(path: string, bytes: Bytes): Promise<string | null> {
  if (textFile.test(path)) return new TextDecoder().decode(bytes);
  const type = imageTypes.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase());
  return type ? `data:${type};base64,${await encodeBase64(bytes)}` : null;
}

async function decodeFiles(files: Iterable<[path: string, bytes: Bytes]>): Promise<PluginFiles> {
  const decoded: [string, string][] = [];
  for (const [path, bytes] of files) {
    const content = await decodePluginFile(path, bytes);
    if (content !== null) decoded.push([path, content]);
  }
  return Object.fromEntries(decoded);
}

const notAPackage = markForTranslation('That is not a plugin package (.quarlplugin is a zip file).');

/** Counts what comes out: an archive can understate its sizes. */
async function unpack(entry: FileEntry, room: number): Promise<Bytes> {
  try {
    return await readZipEntry(room, entry);
  } catch (error) {
    if (error instanceof TooLongError) throw new Error(markForTranslation('The package is larger than 32 MB.'));
    throw new Error(notAPackage);
  }
}

/** A plugin lies at the root of its package or in one folder. Ends in "/", or is empty. */
function findRoot(paths: string[]): string {
  if (paths.includes(manifestName)) return '';
  const manifest = paths.find((path) => path.endsWith(`/${manifestName}`) && path.split('/').length === 2);
  if (!manifest) throw new Error(markForTranslation('The package has no plugin.json.'));
  return manifest.slice(0, -manifestName.length);
}

export async function readPluginPackage(content: Blob | Bytes): Promise<PluginFiles> {
  const entries = await listAllZipEntries(new Blob([content]), 'tolerant').catch(() => {
    throw new Error(notAPackage);
  });
  const files = new Map<string, Bytes>();
  let room = largestPackage;
  for (const entry of entries) {
    const path = entry.filename.replaceAll('\\', '/').replace(/\/$/, '');
    if (!isPluginRelativePath(path)) {
      throw new Error(`The package contains a path outside its folder: ${entry.filename}`);
    }
    if (entry.directory) continue;
    const bytes = await unpack(entry, room);
    room -= bytes.length;
    files.set(path, bytes);
  }
  const root = findRoot([...files.keys()]);
  return decodeFiles(
    [...files]
      .filter(([path]) => path.startsWith(root))
      .map(([path, bytes]): [string, Bytes] => [path.slice(root.length), bytes]),
  );
}

const deepestFolder = 8;

async function* walkFolder(folder: FileSystemDirectoryHandle, path = '', depth = 0): AsyncGenerator<[string, File]> {
  for await (const [name, entry] of folder.entries()) {
    if (name.startsWith('.') || name === 'node_modules') continue;
    if (entry.kind === 'file') yield [path + name, await (entry as FileSystemFileHandle).getFile()];
    else if (depth < deepestFolder) yield* walkFolder(entry as FileSystemDirectoryHandle, `${path}${name}/`, depth + 1);
  }
}

export async function readPluginFolder(folder: FileSystemDirectoryHandle): Promise<PluginFiles> {
  const files: [string, Bytes][] = [];
  for await (const [path, file] of walkFolder(folder)) {
    if (file.size <= largestPackage) files.push([path, new Uint8Array(await file.arrayBuffer())]);
  }
  return decodeFiles(files);
}

/** Differs whenever a file was changed, added, removed or renamed. */
export async function folderStamp(folder: FileSystemDirectoryHandle): Promise<string> {
  const stamps: string[] = [];
  for await (const [path, file] of walkFolder(folder)) stamps.push(`${path}:${file.size}:${file.lastModified}`);
  return stamps.sort().join('|');
}
