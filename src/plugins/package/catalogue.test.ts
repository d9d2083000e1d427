/*
 * Runs the catalogue code against made-up answers instead of a network. Plain objects go straight
 * into the parsing functions. The fetching, syncing and reporting functions take a request
 * function as an argument, often the one from `serve`, which also notes what was asked for. Tests
 * that depend on the app's own addresses first set them on the shared `services` object, and fake
 * timers stand in for waits of seconds or hours.
 */
import { expect, test, vi } from 'vitest';
import { errorText } from '../../core/error-text';
import { services } from '../../core/services';
import { BESIDE_WORKER } from '../../core/tile-caches';
import { wait } from '../../core/timing';
import {
  catalogButtonState,
  catalogRevokedIds,
  createCatalogSync,
  fetchPluginCatalog,
  parsePluginCatalog,
  reportPlugin,
  sha256Hex,
} from './catalogue';

const address = 'https://plugins.test/plugins/catalog.json';
/**
 * On the same host as the catalogue, which matters below: after a silence, `fetchPluginCatalog`
 * doesn't try the index on a host that has just failed to answer.
 */
const index = 'https://plugins.test/plugins/index.json';
/**
 * As text, 1.10 would sort before 1.2; as a version it is the later one.
 */
const plugin = { id: 'a.b', name: 'A', file: 'a.quarlplugin', version: '1.10' };

/** Answers with these documents; a number is a status, and what is missing fails as the network does. */
function serve(answers: Record<string, unknown>) {
  const asked: string[] = [];
  const request = async (url: unknown) => {
    // `fetchAnew` adds this marker to each address; without it, the keys of `answers` can be plain
    // addresses.
    const name = String(url).replace(BESIDE_WORKER, '');
    asked.push(name);
    if (!(name in answers)) throw new TypeError('Failed to fetch');
    const answer = answers[name];
    return typeof answer === 'number' ? new Response('', { status: answer }) : Response.json(answer);
  };
  return { asked, request: request as typeof fetch };
}

test('entries are read with care, and those that can’t be used are left out', () => {
  // Only the first and the last can be used. Between them, a name is no string, a file is missing,
  // an address can't be parsed, and an entry is no object.
  const plugins = [
    plugin,
    { ...plugin, name: 7 },
    { id: 'x', name: 'X' },
    { ...plugin, file: 'https://' },
    null,
    {
      ...plugin,
      version: 2,
      permissions: ['items', {}],
      community: 1,
      license: { kind: 'open', name: 'MIT', source: 'javascript:x' },
      sha256: 'ABC',
    },
  ];
  const url = 'https://plugins.test/plugins/a.quarlplugin';
  // For arrays, the length has to match too, so this also shows that the four others are gone.
  expect(parsePluginCatalog({ plugins }, address)).toMatchObject([
    {
      id: 'a.b',
      url,
      version: '1.10',
      icon: 'extension',
      permissions: [],
      community: false,
      license: null,
      sha256: '',
    },
    // A damaged digest stays, so that no package fits it.
    { version: '2', permissions: ['items'], community: false, license: { kind: 'open', source: '' }, sha256: 'abc' },
  ]);
  expect(parsePluginCatalog({ plugins: 'x' }, address)).toEqual([]);
});

test('only the community list takes plugins down', () => {
  expect(catalogRevokedIds({ revoked: ['a'] })).toBeNull();
  expect(catalogRevokedIds({ community: true })).toBeNull();
  expect(catalogRevokedIds({ community: true, revoked: ['a', 7] })).toEqual(['a']);
  // Empty is not the same as null: the sync passes an empty list on to `applyRevocations`, but
  // skips that call for null.
  expect(catalogRevokedIds({ community: true, revoked: [] })).toEqual([]);
});

test('an update is offered for an older version only', () => {
  const [entry] = parsePluginCatalog({ plugins: [plugin] }, address);
  // Against 1.10 in the catalogue: not installed, older, equal despite the extra zero, and newer.
  // Only the older one gets an update.
  expect([undefined, '1.2', '1.10.0', '2'].map((version) => catalogButtonState(entry, version))).toEqual([
    'install',
    'update',
    'installed',
    'installed',
  ]);
  expect(catalogButtonState({ ...entry, version: '' }, '1.2')).toBe('installed');
});

test('the plain index takes the place of a catalogue that can’t be had, and takes nothing down', async () => {
  Object.assign(services, { pluginCatalogue: address, pluginIndex: index });
  const list = { community: true, revoked: ['x'], plugins: [plugin] };
  expect(await fetchPluginCatalog(serve({ [address]: list }).request)).toMatchObject({ revoked: ['x'] });
  // The catalogue fails once as the network does and once with a status. Both lead to the index,
  // whose own `revoked` is ignored although it says `community`.
  for (const answers of [{ [index]: list }, { [address]: 404, [index]: list }]) {
    const catalog = await fetchPluginCatalog(serve(answers).request);
    expect(catalog).toMatchObject({ revoked: null, entries: [{ id: 'a.b' }] });
  }
  // The 500 is the index's: the catalogue's 404 is dropped once the index is tried. The other
  // address is not the app's catalogue, so its 403 is reported at once.
  const failing = serve({ [address]: 404, [index]: 500, 'https://other.test/': 403 }).request;
  await expect(fetchPluginCatalog(failing)).rejects.toThrow('The plugin list could not be loaded (500).');
  await expect(fetchPluginCatalog(failing, 'https://other.test/')).rejects.toThrow('(403)');
});

test('a list may take its time as long as something comes, and a silent server is given up', async () => {
  vi.useFakeTimers();
  Object.assign(services, { pluginCatalogue: address, pluginIndex: index });
  const text = JSON.stringify({ plugins: [plugin] });
  const say = (parts: string[]) =>
    new ReadableStream({
      // Each part comes 12 s after the one before, and so does the end. With the 12 s before the
      // answer that makes 48 s, far over the limit of 15 s, yet no single pause reaches it.
      async pull(output) {
        await wait(12_000);
        const part = parts.shift();
        if (part) output.enqueue(new TextEncoder().encode(part));
        else output.close();
      },
    });
  const slow = async () => {
    await wait(12_000);
    // The cut falls inside the word `"plugins"`, so neither part can be parsed alone.
    return new Response(say([text.slice(0, 9), text.slice(9)]));
  };
  const loading = fetchPluginCatalog(slow);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await loading).toMatchObject({ entries: [{ id: 'a.b' }] });
  // One server never answers; the other answers at once, but its body never brings anything.
  for (const answer of [new Promise<Response>(() => {}), new Response(new ReadableStream())]) {
    // The error is caught before the clock moves, or the rejection would come while nothing
    // handles it.
    const failure = fetchPluginCatalog(async () => answer).catch(errorText);
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await failure).toBe('The plugin list could not be loaded (no answer).');
  }
});

test('without an address nothing is asked for', async () => {
  const { asked, request } = serve({});
  const plugins = { applyRevocations: () => [], updateFromCatalog: async () => {} };
  expect(await createCatalogSync({ ...plugins, fetch: request, log: () => {} }).run()).toBe(false);
  await expect(fetchPluginCatalog(request)).rejects.toThrow('This app has no plugin list.');
  expect(asked).toEqual([]);
});

test('a check first takes down, then updates, after 20 s and every 6 hours, one at a time', async () => {
  vi.useFakeTimers();
  const steps: unknown[] = [];
  // Ends the update that is under way. Until it is called, `run` stays busy and turns further
  // checks away.
  let finish = (): void => {};
  const plugins = {
    applyRevocations: (ids: string[]) => {
      steps.push(ids);
      return ['Weather'];
    },
    updateFromCatalog: (entries: unknown[]) => {
      steps.push(entries.length);
      return new Promise<void>((resolve) => {
        finish = resolve;
      });
    },
  };
  const { asked, request } = serve({ [address]: { community: true, revoked: ['a.b'], plugins: [plugin] } });
  const sync = createCatalogSync({
    ...plugins,
    fetch: request,
    url: address,
    log: (text) => steps.push(text),
    onRevoked: (names) => steps.push(names),
  });
  sync.start();
  await vi.advanceTimersByTimeAsync(19_999);
  expect(asked).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  // Ids, names and the number of entries came in this order. Log texts would land here too, so
  // nothing was logged.
  expect(steps).toEqual([['a.b'], ['Weather'], 1]);
  // The interval counts from `start`, not from the first check, so it fires within this step.
  await vi.advanceTimersByTimeAsync(6 * 3600_000);
  expect(asked).toHaveLength(1); // the first is still under way
  finish();
  await vi.advanceTimersByTimeAsync(6 * 3600_000);
  expect(asked).toHaveLength(2);
  sync.stop();
  await vi.advanceTimersByTimeAsync(24 * 3600_000);
  expect(asked).toHaveLength(2);
});

test('a failed check is told to the log, and the next one runs', async () => {
  const log = vi.fn();
  const plugins = { applyRevocations: () => [], updateFromCatalog: async () => {} };
  const sync = createCatalogSync({ ...plugins, fetch: serve({}).request, url: address, log });
  expect(await sync.run()).toBe(false);
  expect(log).toHaveBeenCalledWith('The plugin list could not be checked: Failed to fetch');
  // False again, but the second log entry shows that a real check was made: a failure also clears
  // the busy flag.
  expect(await sync.run()).toBe(false);
  expect(log).toHaveBeenCalledTimes(2);
});

test('a report goes to the account service, with the user’s sign-in', async () => {
  services.account = 'https://account.test';
  const request = vi.fn(async () => new Response());
  await reportPlugin(request, 'a b', 'broken', '', 'key');
  expect(request).toHaveBeenCalledWith(
    'https://account.test/v1/plugins/a%20b/report',
    expect.objectContaining({
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: 'Bearer key' },
      body: '{"reason":"broken","note":""}',
    }),
  );
  const failing = async () => new Response('', { status: 429 });
  await expect(reportPlugin(failing, 'a', 'other')).rejects.toThrow('The report could not be sent (429).');
});

test('a digest is written in lower case', async () => {
  // 16 and 48 digits make 64, two for each of the 32 bytes. `readEntry` lower-cases the listed
  // digests too, so both have the same form.
  expect(await sha256Hex(new Uint8Array())).toMatch(/^e3b0c44298fc1c14[0-9a-f]{48}$/);
});
