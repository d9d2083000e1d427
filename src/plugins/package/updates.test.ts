/*
 * Tests how installed plugins follow a catalogue: which are updated, which downloads are refused,
 * and what happens to those taken down. Each test opens a plugin manager on a simulated device,
 * with a fetch that serves a package made on the spot. Two managers on one device act as two tabs,
 * and a new manager on a used device acts as a restart. The update and revocation calls run
 * against these managers, and the tests then look at the names returned, the states and the stored
 * packages.
 */
import { expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { eventually } from '../../testing/eventually';
import { makePluginDevice, openPlugins } from '../../testing/plugin-manager';
import { packPlugin as pack } from '../../testing/plugins';
import { parsePluginCatalog, sha256Hex } from './catalogue';
import { applyRevocations, updateFromCatalog } from './updates';

vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../../testing/plugin-engine'));

/**
 * Shared by the tests and not cleared between them, so only its last call is compared.
 */
const log = vi.fn();

/**
 * The digest is that of the served content unless `fields`, spread last, replaces it. Each call to
 * fetch makes a new Response, because a body can be read only once.
 */
async function publish(content: Uint8Array<ArrayBuffer>, fields: object = {}) {
  const sha256 = await sha256Hex(content);
  const plugins = [{ id: 'acme.a', name: 'A', file: 'a.quarlplugin', version: '2.0', sha256, ...fields }];
  const fetch = vi.fn(async () => new Response(content));
  return { fetch, catalog: parsePluginCatalog({ plugins }, 'https://a.test/') };
}

test('an update keeps what the user has decided, and is made once', async () => {
  const { fetch, catalog } = await publish(pack({ version: '1.5' }, 'console.log("new")'));
  const { manager, states } = openPlugins(makePluginDevice(), { fetch });
  await manager.installFromUrl('https://a.test/', { published: { ...catalog[0], sha256: '' } });
  await manager.setEnabled('acme.a', false);
  // Forgets the download of the installation, so that the count below is of updates alone.
  fetch.mockClear();
  // The package calls itself 1.5, so the 2.0 reported here is the catalogue's version.
  expect(await updateFromCatalog(manager, catalog, log)).toEqual(['A 2.0']);
  expect(await updateFromCatalog(manager, catalog, log)).toEqual([]); // the package is older than the catalogue says
  // Two rounds made one download. Without a note of the catalogue's version, the 1.5 in the
  // manifest would look outdated each time.
  expect([fetch.mock.calls.length, states()]).toEqual([1, ['off']]);
});

// The first object changes the package's manifest, the second the catalogue entry. In the last
// case the digest fits, as it is computed from the same package, so it is the differing id that
// refuses it.
test.each([
  ['another digest', {}, { sha256: 'abc' }],
  ['a digest that is none', {}, { sha256: 7 }],
  ['another plugin', { id: 'acme.b' }, {}],
])('a download with %s is refused, and the old version goes on', async (_, manifest, fields) => {
  const { fetch, catalog } = await publish(pack({ version: '2.0', ...manifest }), fields);
  const { manager, states } = openPlugins(makePluginDevice(), { fetch });
  // The plugins are installed by hand here, and with this prefix they still follow the catalogue.
  services.ownPluginPrefix = 'acme.';
  await manager.install(pack({}));
  // The third case delivers a package with this id. That its version is still 1.0 at the end shows
  // that it wasn't overwritten.
  await manager.install(pack({ id: 'acme.b', name: 'B' }));
  expect(await updateFromCatalog(manager, catalog, log)).toEqual([]);
  const message = 'The download does not match the published plugin. Try again later.';
  // An update reports its failure to the log and returns normally, whereas the direct installation
  // below rejects with the same message.
  expect(log).toHaveBeenLastCalledWith(`A could not be updated: ${message}`);
  await expect(manager.installFromUrl('https://a.test/', { published: catalog[0] })).rejects.toThrow(message);
  expect([states(), manager.find('acme.b')?.manifest?.version]).toEqual([['running', 'running'], '1.0']);
});

test('an update waits while the plugin is in use, and brings back none that another tab has removed', async () => {
  const { fetch, catalog } = await publish(pack({ version: '2.0' }));
  const device = makePluginDevice();
  const { manager } = openPlugins(device, { fetch });
  services.ownPluginPrefix = 'acme.';
  await manager.install(pack({}));
  let isInUse = true;
  manager.isInUse = () => isInUse;
  expect(await updateFromCatalog(manager, catalog, log)).toEqual([]);
  isInUse = false;
  // The record disappears while the download is under way, after the plugin was chosen for an
  // update. Storing the result regardless would bring the plugin back.
  fetch.mockImplementationOnce(async () => {
    await device.packages.removeItem('acme.a');
    return new Response(pack({ version: '2.0' }));
  });
  expect(await updateFromCatalog(manager, catalog, log)).toEqual([]);
  expect(await device.packages.keys()).toEqual([]);
});

test('a plugin that was taken down stops, also when another tab has noted that, or the storage is full', async () => {
  const device = makePluginDevice();
  const [first, second] = [openPlugins(device), openPlugins(device)];
  await first.manager.install(pack({}));
  await second.load();
  // The second manager must report and stop its plugin too, although the first has already noted
  // the revocation on the device they share.
  expect([first, second].map(({ manager }) => applyRevocations(manager, ['acme.a']))).toEqual([['A'], ['A']]);
  expect(second.states()).toEqual(['revoked']);

  const full = openPlugins();
  const { runtime } = await full.manager.install(pack({}));
  // Noting the revocation fails here, and the running plugin must be stopped all the same.
  vi.spyOn(full.manager.flags, 'revoke').mockImplementation(() => {
    throw new Error('full');
  });
  expect(applyRevocations(full.manager, ['acme.a'])).toEqual(['A']);
  expect(runtime?.running).toBe(false);
});

test('plugins that the user got elsewhere don’t follow the catalogue', async () => {
  const { fetch, catalog } = await publish(pack({ version: '2.0' }));
  const { manager } = openPlugins(makePluginDevice(), { fetch });
  await manager.install(pack({}));
  expect(await updateFromCatalog(manager, catalog, log)).toEqual([]); // no own prefix fits no plugin
  services.ownPluginPrefix = 'acme.';
  // With the prefix set, an entry marked as community is still not followed. The next line uses
  // the same entry without that mark, and updates.
  expect(await updateFromCatalog(manager, [{ ...catalog[0], community: true }], log)).toEqual([]);
  expect(await updateFromCatalog(manager, catalog, log)).toEqual(['A 2.0']);
});

test('a plugin that was taken down stays so until the list no longer names it', async () => {
  const device = makePluginDevice();
  const { manager } = openPlugins(device);
  await manager.install(pack({}));
  // "x" isn't installed, so it adds no name to the result.
  expect(applyRevocations(manager, ['acme.a', 'x'])).toEqual(['A']);
  // The same manager reports a plugin only once, though the list still names it.
  expect(applyRevocations(manager, ['acme.a'])).toEqual([]);
  const next = openPlugins(device);
  await next.load();
  const [entry] = next.manager.entries;
  expect(next.manager.stateText(entry)).toBe('Turned off: taken down from the community list');
  // The user can't turn it back on while the revocation stands.
  expect(await next.manager.setEnabled('acme.a', true)).toBe(false);
  applyRevocations(next.manager, []);
  // Lifting the revocation starts the plugin again without a further call, but not at once, hence
  // the wait.
  await eventually(() => expect(next.states()).toEqual(['running']));
});
