/*
 * Runs the folder reader on real directory handles from the browser's private file storage. One
 * folder is changed step by step, and after a step its stamp is compared with the one before, so
 * the order of the writes matters.
 */
import { expect, test } from 'vitest';
import { folderStamp, readPluginFolder } from './reader';

async function write(folder: FileSystemDirectoryHandle, path: string, text: string): Promise<void> {
  const names = path.split('/');
  const last = names.pop() as string;
  let place = folder;
  for (const name of names) place = await place.getDirectoryHandle(name, { create: true });
  const stream = await (await place.getFileHandle(last, { create: true })).createWritable();
  await stream.write(text);
  // What was written reaches the file only on closing.
  await stream.close();
}

test('a plugin’s folder is read without what tools keep in it, and its stamp tells each change', async () => {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle('plugin', { create: true });
  await write(folder, 'plugin.json', '{}');
  await write(folder, 'src/main.js', '1');
  // Folder "8" is at depth 8, the deepest that is walked, so its files are read, but folder "9" is
  // not entered.
  await write(folder, '1/2/3/4/5/6/7/8/deep.js', 'read');
  await write(folder, '1/2/3/4/5/6/7/8/9/deeper.js', 'not read');
  const stamp = await folderStamp(folder);
  await write(folder, '.git/config.txt', 'x');
  await write(folder, 'node_modules/a/index.js', 'x');
  expect(await folderStamp(folder)).toBe(stamp);
  expect(await readPluginFolder(folder)).toEqual({
    'plugin.json': '{}',
    'src/main.js': '1',
    '1/2/3/4/5/6/7/8/deep.js': 'read',
  });
  await write(folder, 'src/main.js', '12');
  const changed = await folderStamp(folder);
  expect(changed).not.toBe(stamp);
  // The reader drops this kind of file, yet the stamp covers it, since it lists files without
  // decoding them.
  await write(folder, 'engine.wasm', 'x');
  expect(await folderStamp(folder)).not.toBe(changed);
  // This storage outlasts the page, so leftovers would reach the next run.
  await root.removeEntry('plugin', { recursive: true });
});
