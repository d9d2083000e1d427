import { expect, onTestFinished, test } from 'vitest';
import { kvStore } from '../core/storage/key-value-store';
import { eventually } from '../testing/eventually';
import { logOf } from '../testing/plugins';
import { createLocalFlagStore } from './flags';
import * as marks from './freezes/freeze-marks';
import { PluginManager } from './manager';
import { createPackageStore } from './package/store';

async function write(folder: FileSystemDirectoryHandle, name: string, text: string): Promise<void> {
  const stream = await (await folder.getFileHandle(name, { create: true })).createWritable();
  await stream.write(text);
  await stream.close();
}

const makeManager = async (): Promise<PluginManager> =>
  new PluginManager({ host: {}, store: await createLocalFlagStore(), packages: createPackageStore(kvStore), marks });

test('whoever writes a plugin sees each saved change, and mended mistakes', async () => {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle('written', { create: true });
  await write(folder, 'plugin.json', '{"id": "acme.a", "name": "A", "version": "1"}');
  await write(folder, 'main.js', 'console.log("first")');
  const manager = await makeManager();
  const entry = await manager.openFolder(folder);
  onTestFinished(() => manager.stopAll());
  expect(entry.runtime && logOf(entry.runtime)).toContain('INFO first');
  await write(folder, 'main.js', 'console.log("second")');
  await eventually(() => expect(entry.runtime && logOf(entry.runtime)).toContain('INFO second'));
  await write(folder, 'plugin.json', '{');
  await eventually(() => expect(manager.stateText(entry)).toMatch(/^Cannot load: plugin\.json is not valid JSON/));
  await write(folder, 'plugin.json', '{"id": "acme.a", "name": "B", "version": "1"}');
  await eventually(() => expect(entry.manifest?.name).toBe('B'));
  expect(await manager.setEnabled('acme.a', true)).toBe(true);
  marks.unmarkStart('acme.a'); // the next test would wait for this page to answer
});

test('an installed plugin and what it stores are there with the next page', async () => {
  const code = 'console.log(quarl.storage.get("count", 0)); quarl.storage.set("count", 5);';
  const files = { 'plugin.json': '{"id": "acme.b", "name": "B", "version": "1"}', 'main.js': code };
  await createPackageStore(kvStore).setItem('acme.b', { files, installedAt: 1, origin: null });
  for (const line of ['INFO 0', 'INFO 5']) {
    const manager = await makeManager();
    await manager.loadAll();
    await manager.startAll();
    const [{ runtime }] = manager.entries;
    expect(runtime && logOf(runtime)[0]).toBe(line);
    manager.stopAll();
  }
});
