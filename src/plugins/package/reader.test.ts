/*
 * Builds small zip archives in memory and reads them back as plugin packages. The cases cover
 * which files are kept and in what form, where the plugin's root may lie, and which archives are
 * refused with which message. The last test works at the exact size limit, and then alters an
 * archive's own record of its sizes to show that the unpacked bytes are what counts.
 */
import { TextReader, Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js';
import { expect, test } from 'vitest';
import { largestPackage, readPluginPackage } from './reader';

type Content = string | Uint8Array<ArrayBuffer>;

async function pack(files: [path: string, content: Content][]): Promise<Uint8Array<ArrayBuffer>> {
  const archive = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false, level: 1 });
  for (const [path, content] of files) {
    const reader = typeof content === 'string' ? new TextReader(content) : new Uint8ArrayReader(content);
    // A path that ends in a slash becomes a folder entry, which has no content to read.
    await archive.add(path, path.endsWith('/') ? undefined : reader, { directory: path.endsWith('/') });
  }
  return (await archive.close()) as Uint8Array<ArrayBuffer>;
}

test('texts and images are taken, whatever else there is isn’t', async () => {
  // The backslash must come back as a slash, with the case of the name kept. "__proto__.txt" has
  // to appear as an ordinary file, and engine.wasm is dropped because it is neither a known text
  // nor a known image.
  const content = await pack([
    ['lib/', ''],
    ['plugin.json', '{}'],
    ['lib\\a.MJS', 'ä'],
    ['icon.png', new Uint8Array([1, 2, 3])],
    ['__proto__.txt', 'own'],
    ['engine.wasm', 'x'],
  ]);
  expect(await readPluginPackage(content)).toEqual({
    'plugin.json': '{}',
    'lib/a.MJS': 'ä',
    'icon.png': 'data:image/png;base64,AQID',
    '__proto__.txt': 'own',
  });
});

test('a plugin can lie in a folder of its package, and what lies beside it is left out', async () => {
  // The root found is "weather/" with its slash, so "weather2/" doesn't begin with it.
  const content = await pack([
    ['other/readme.md', 'x'],
    ['weather/plugin.json', '{}'],
    ['weather/src/main.js', '1'],
    ['weather2/plugin.json', 'x'],
  ]);
  expect(await readPluginPackage(new Blob([content]))).toEqual({ 'plugin.json': '{}', 'src/main.js': '1' });
});

// Paths are checked before folder entries are skipped, so the folder "a/../../evil/" is refused
// too. "a/b/plugin.json" is a permitted path, but lies one folder too deep to mark a root.
test.each([
  ['..\\evil.js', 'The package contains a path outside its folder: ..\\evil.js'],
  ['/evil.js', 'The package contains a path outside its folder: /evil.js'],
  ['a/../../evil/', 'The package contains a path outside its folder: a/../../evil/'],
  ['C:evil.js', 'The package contains a path outside its folder: C:evil.js'],
  ['a/b/plugin.json', 'The package has no plugin.json.'],
])('a package with %s is refused', async (path, message) => {
  await expect(readPluginPackage(await pack([[path, 'x']]))).rejects.toThrow(message);
});

test('what is no zip archive, or a damaged one, is refused', async () => {
  // A failure to list the archive and a failure to unpack an entry lead to the same message.
  const message = 'That is not a plugin package (.quarlplugin is a zip file).';
  await expect(readPluginPackage(new Uint8Array([1, 2, 3]))).rejects.toThrow(message);
  const content = await pack([['plugin.json', 'a text that is long enough to be hit in its middle']]);
  content[50] ^= 255;
  await expect(readPluginPackage(content)).rejects.toThrow(message);
});

test('32 MB of files fit in a package, and one byte more doesn’t, nor what understates its size', async () => {
  // The manifest takes 2 bytes, so both files together have exactly the given length. "a.bin" is
  // left out of the result, but still uses up room.
  const files = (length: number): [string, Content][] => [
    ['plugin.json', '{}'],
    ['a.bin', new Uint8Array(length - 2)],
  ];
  expect(await readPluginPackage(await pack(files(largestPackage)))).toEqual({ 'plugin.json': '{}' });
  const content = await pack(files(largestPackage + 1));
  await expect(readPluginPackage(content)).rejects.toThrow('The package is larger than 32 MB.');
  // Understate the size in the archive's directory, where readers look.
  const view = new DataView(content.buffer, content.byteOffset);
  // Walks back over the places where a directory header of 46 bytes could start. At offset 24 such
  // a header holds the unpacked size, little-endian, and each one found now claims 2 bytes.
  for (let start = content.length - 46; start > 0; start--) {
    if (view.getUint32(start, true) === 0x02014b50) view.setUint32(start + 24, 2, true);
  }
  await expect(readPluginPackage(content)).rejects.toThrow();
});
