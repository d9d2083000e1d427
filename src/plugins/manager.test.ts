import { expect, onTestFinished, test, vi } from 'vitest';
import { services } from '../core/services';
import type { MapObject } from '../objects/store/map-object';
import { eventually } from '../testing/eventually';
import { createMemoryFlags, logOf, packPlugin as pack } from '../testing/plugins';
import type { PluginHostServices } from './engine/host-services';
import { PluginManager } from './manager';
import { parsePluginCatalog, sha256Hex } from './package/catalogue';
import type { PluginPackageRecord } from './package/store';

vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../testing/plugin-engine'));

/** What stays when the page is loaded again. */
function makeDevice() {
  const store = createMemoryFlags();
  const records = new Map<string, PluginPackageRecord>();
  const packages = {
    getItem: async (id: string) => records.get(id) ?? null,
    setItem: vi.fn(async (id: string, record: PluginPackageRecord) => records.set(id, record)),
    removeItem: async (id: string) => void records.delete(id),
    keys: async () => [...records.keys()],
  };
  const frozen = new Set<string>();
  const marks = { markStart: vi.fn(async () => {}), unmarkStart: vi.fn(), listFrozen: async () => frozen };
  return { store, packages, marks, frozen };
}

/** Answers each question with what `allows` says. */
function open(device = makeDevice(), host: PluginHostServices = {}, allows = true) {
  const manager = new PluginManager({ ...device, host });
  const ask = vi.fn(async () => allows);
  manager.ask = ask;
  onTestFinished(() => manager.stopAll());
  const states = () => manager.entries.map((entry) => manager.state(entry));
  /** As the page does at its start. */
  const load = async (): Promise<void> => {
    await manager.loadAll();
    await manager.startAll();
  };
  return { manager, ask, states, load };
}

test('a plugin is asked about once, and then starts with the page', async () => {
  const device = makeDevice();
  const first = open(device);
  const entry = await first.manager.install(pack({ permissions: ['items'] }));
  expect([first.manager.stateText(entry), first.ask.mock.calls.length]).toEqual(['Running', 1]);
  const next = open(device);
  await next.load();
  expect([next.states(), next.ask.mock.calls.length]).toEqual([['running'], 0]);
});

test('a declined plugin waits, also with the next page, until the user turns it on', async () => {
  const device = makeDevice();
  const entry = await open(device, {}, false).manager.install(pack({ permissions: ['items'] }));
  const { manager, states, ask, load } = open(device);
  await load();
  expect([manager.stateText(manager.entries[0]), ask.mock.calls.length]).toEqual(['Waiting for you to allow it', 0]);
  expect(await manager.setEnabled(entry.manifest?.id ?? '', true)).toBe(true);
  expect(states()).toEqual(['running']);
  await manager.setEnabled('acme.a', false);
  expect(states()).toEqual(['off']);
});

test('the last press of the switch counts, however fast they come', async () => {
  const { manager, states } = open();
  await manager.install(pack({}));
  await Promise.all([false, true, false, true].map((isOn) => manager.setEnabled('acme.a', isOn)));
  expect(states()).toEqual(['running']);
  await Promise.all([false, true, false].map((isOn) => manager.setEnabled('acme.a', isOn)));
  expect(states()).toEqual(['off']);
});

test('a new version that can’t be stored leaves the old one running', async () => {
  const device = makeDevice();
  const { manager } = open(device);
  const entry = await manager.install(pack({}));
  device.packages.setItem.mockRejectedValueOnce(new Error('full'));
  await expect(manager.install(pack({ version: '2.0' }))).rejects.toThrow('full');
  expect(manager.entries).toEqual([entry]);
  expect(entry.runtime?.running).toBe(true);
  await expect(manager.install(pack({ id: 'A', name: '' }))).rejects.toThrow(/"id" must be.*\n"name" is required/);
  await manager.install(pack({ version: '2.0' }));
  expect(manager.entries.map(({ manifest }) => manifest?.version)).toEqual(['2.0']);
  expect(entry.runtime?.running).toBe(false);
});

async function publish(content: Uint8Array<ArrayBuffer>, fields: object = {}) {
  const sha256 = await sha256Hex(content);
  const plugins = [{ id: 'acme.a', name: 'A', file: 'a.quarlplugin', version: '2.0', sha256, ...fields }];
  const fetch = vi.fn(async () => new Response(content));
  return { fetch, catalog: parsePluginCatalog({ plugins }, 'https://a.test/') };
}

test('an update keeps what the user has decided, and is made once', async () => {
  const { fetch, catalog } = await publish(pack({ version: '1.5' }, 'console.log("new")'));
  const { manager, states } = open(makeDevice(), { fetch });
  await manager.installFromUrl('https://a.test/', { published: { ...catalog[0], sha256: '' } });
  await manager.setEnabled('acme.a', false);
  fetch.mockClear();
  expect(await manager.updateFromCatalog(catalog)).toEqual(['A 2.0']);
  expect(await manager.updateFromCatalog(catalog)).toEqual([]); // the package is older than the catalogue says
  expect([fetch.mock.calls.length, states()]).toEqual([1, ['off']]);
});

test.each([
  ['another digest', {}, { sha256: 'abc' }],
  ['a digest that is none', {}, { sha256: 7 }],
  ['another plugin', { id: 'acme.b' }, {}],
])('a download with %s is refused, and the old version goes on', async (_, manifest, fields) => {
  const { fetch, catalog } = await publish(pack({ version: '2.0', ...manifest }), fields);
  const log = vi.fn();
  const { manager, states } = open(makeDevice(), { fetch, log });
  services.ownPluginPrefix = 'acme.';
  await manager.install(pack({}));
  await manager.install(pack({ id: 'acme.b', name: 'B' }));
  expect(await manager.updateFromCatalog(catalog)).toEqual([]);
  const message = 'The download does not match the published plugin. Try again later.';
  expect(log.mock.calls).toEqual([[`A could not be updated: ${message}`]]);
  await expect(manager.installFromUrl('https://a.test/', { published: catalog[0] })).rejects.toThrow(message);
  expect([states(), manager.find('acme.b')?.manifest?.version]).toEqual([['running', 'running'], '1.0']);
});

test('plugins that the user got elsewhere don’t follow the catalogue', async () => {
  const { fetch, catalog } = await publish(pack({ version: '2.0' }));
  const { manager } = open(makeDevice(), { fetch });
  await manager.install(pack({}));
  expect(await manager.updateFromCatalog(catalog)).toEqual([]); // no own prefix fits no plugin
  services.ownPluginPrefix = 'acme.';
  expect(await manager.updateFromCatalog([{ ...catalog[0], community: true }])).toEqual([]);
  expect(await manager.updateFromCatalog(catalog)).toEqual(['A 2.0']);
});

test('a plugin that was taken down stays so until the list no longer names it', async () => {
  const device = makeDevice();
  const { manager } = open(device);
  await manager.install(pack({}));
  expect(manager.applyRevocations(['acme.a', 'x'])).toEqual(['A']);
  expect(manager.applyRevocations(['acme.a'])).toEqual([]);
  const next = open(device);
  await next.load();
  const [entry] = next.manager.entries;
  expect(next.manager.stateText(entry)).toBe('Turned off: taken down from the community list');
  expect(await next.manager.setEnabled('acme.a', true)).toBe(false);
  next.manager.applyRevocations([]);
  await eventually(() => expect(next.states()).toEqual(['running']));
});

test('a plugin that froze the last page isn’t started by itself', async () => {
  const device = makeDevice();
  await open(device).manager.install(pack({}));
  device.frozen.add('acme.a');
  const { manager, states, load } = open(device);
  await load();
  expect(manager.stateText(manager.entries[0])).toBe('Stopped: the app did not answer while this plugin was running');
  expect([states(), manager.flags.enabled('acme.a')]).toEqual([['error'], false]);
  expect(await manager.setEnabled('acme.a', true)).toBe(true);
  expect(states()).toEqual(['running']);
});

test('a plugin starts when its mark is stored, which goes when it fails', async () => {
  const device = makeDevice();
  let stored = (): void => {};
  device.marks.markStart.mockImplementation(
    () =>
      new Promise((resolve) => {
        stored = resolve;
      }),
  );
  const { manager, states } = open(device);
  const installing = manager.install(pack({}, 'throw "no"'));
  await eventually(() => expect(device.marks.markStart).toHaveBeenCalled());
  expect(states()).toEqual(['starting']);
  stored();
  const entry = await installing;
  expect(manager.stateText(entry)).toBe('Stopped: The plugin did not load: no');
  expect(device.marks.unmarkStart).toHaveBeenCalledWith('acme.a');
});

test('a package whose manifest is wrong is listed, and can be removed', async () => {
  const device = makeDevice();
  await device.packages.setItem('old', { files: { constructor: 'x' }, installedAt: 1, origin: null });
  const { manager, load } = open(device);
  await load();
  expect(manager.stateText(manager.entries[0])).toBe('Cannot load: No plugin.json');
  await manager.remove(manager.entries[0]);
  expect([manager.entries, await device.packages.keys()]).toEqual([[], []]);
});

test('plugins hear how map items change, each change once', async () => {
  const item = (id: number, name: string) =>
    ({ id, type: 'marker', name, latlng: { lat: 1, lng: 2 } }) as unknown as MapObject;
  const items = [item(1, 'A')];
  const { manager } = open(makeDevice(), { itemsList: () => items });
  const code = 'quarl.items.on(({ change, id, item }) => console.log(change, id, item?.name));';
  const { runtime } = await manager.install(pack({ permissions: ['items'] }, code));
  manager.itemsChanged({ changed: [item(2, 'B')], removed: [] });
  manager.itemsChanged({ changed: [item(1, 'A2'), item(2, 'B2')], removed: [] });
  await eventually(() => expect(runtime?.log).toHaveLength(3));
  manager.itemsChanged({
    changed: [{ ...item(1, 'A2'), folderId: 5 }],
    removed: [2, 3].map((id) => ({ id, time: 1 })),
  });
  await eventually(() => expect(runtime?.log).toHaveLength(4));
  expect(runtime && logOf(runtime).slice(1)).toEqual(['INFO add 2 B2', 'INFO update 1 A2', 'INFO remove 2 undefined']);
});

test('a plugin that begins to watch the position gets the last one at once', async () => {
  const position = () => ({ lat: 1, lon: 2, source: 'device' });
  const { manager } = open(makeDevice(), { position });
  const code = 'quarl.location.watch((at) => console.log(at.lat));';
  const { runtime } = await manager.install(pack({ permissions: ['location'] }, code));
  await eventually(() => expect(runtime && logOf(runtime)).toContain('INFO 1'));
  expect([manager.wants('position'), manager.wants('click')]).toEqual([true, false]);
});
