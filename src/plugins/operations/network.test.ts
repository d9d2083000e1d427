import { expect, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { decodeBase64 } from '../../core/base64';
import { BESIDE_WORKER } from '../../core/tile-caches';
import { eventually } from '../../testing/eventually';
import { logOf, startPlugin } from '../../testing/plugins';
import frames from '../../testing/tak-frames.json';
import type { PluginHostServices } from '../engine/host-services';
import type { PluginRuntimeOptions } from '../engine/runtime';
import { toPluginCotEvent } from './cot';

vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../../testing/plugin-engine'));

type Fetch = NonNullable<PluginHostServices['fetch']>;

/** What the plugin says of the answer to `quarl.net.fetch(…)`. */
async function ask(
  call: string,
  fetch: Fetch,
  manifest: object = { permissions: ['network'] },
  platform: PluginRuntimeOptions['platform'] = 'web',
): Promise<string> {
  const code = `await quarl.net.fetch(${call}).then(
    ({ status, url, headers, text, base64 }) => console.log(status, url, headers.a, text, base64),
    (error) => console.log(error.message));`;
  const plugin = await startPlugin(code, { host: { fetch }, manifest, platform });
  return logOf(plugin)
    .filter((line) => line.startsWith('INFO'))[0]
    .slice('INFO '.length);
}

const answerFrom = (url: string, text = 'ä'): Response =>
  Object.defineProperty(new Response(text, { headers: { A: '1' } }), 'url', { value: url });

test('a request leaves no trace, carries no sign-in, and gives text or bytes', async () => {
  const fetch = vi.fn<Fetch>(async () => answerFrom('https://a.test/b'));
  expect(await ask('"https://a.test/#x", { method: "post", body: { c: 1 } }', fetch)).toBe(
    '200 https://a.test/b 1 ä undefined',
  );
  expect(await ask('"https://a.test/", { body: "x", binary: true }', fetch)).toBe('200 https://a.test/b 1  w6Q=');
  const [[url, first], [, second]] = fetch.mock.calls;
  expect(url).toBe('https://a.test/#beside-worker');
  expect(first).toMatchObject({
    method: 'POST',
    body: '{"c":1}',
    headers: [['Content-Type', 'application/json']],
    credentials: 'omit',
    cache: 'no-store',
  });
  expect(second).toMatchObject({ method: 'GET', body: undefined });
});

test.each([
  ['ftp://a.test', 'net.fetch needs an http or https address: ftp://a.test'],
  ['https://b.test/x', 'net.fetch: b.test is not in the plugin\'s "hosts" list'],
])('%s can’t be reached', async (url, message) => {
  const fetch = vi.fn<Fetch>();
  expect(await ask(JSON.stringify(url), fetch, { hosts: ['a.test', 'localhost', '127.0.0.1'] })).toBe(message);
  expect(fetch).not.toHaveBeenCalled();
});

test('an answer from a host to which the request was sent on is kept from the plugin', async () => {
  const fetch: Fetch = async () => answerFrom('https://b.test/secret', 'secret');
  expect(await ask('"https://a.test/"', fetch, { hosts: ['a.test'] })).toBe(
    'net.fetch: b.test is not in the plugin\'s "hosts" list',
  );
});

const inDesktopShell = () => vi.stubGlobal('location', new URL('http://localhost:9/'));

test('the desktop shell’s own addresses can’t be reached, whatever the host is called', async () => {
  inDesktopShell();
  const answers: string[] = [];
  const fetch: Fetch = async (url) => {
    answers.push(String(url).replace(BESIDE_WORKER, ''));
    return answerFrom(answers.at(-1) ?? '');
  };
  const own = [
    'http://localhost:9/__meshtastic/open',
    'http://localhost.:9//__meshtastic/open',
    'http://[::ffff:127.0.0.1]:9/%5f_takmesh/send',
    'http://a.test:9/a/../__chrome',
  ];
  for (const url of own) {
    expect(await ask(JSON.stringify(url), fetch, undefined, 'desktop')).toMatch(/^net\.fetch: .* belongs to the app$/);
  }
  expect(answers).toEqual([]);
  const free = ['http://localhost:9/data', 'http://localhost:8/__a', 'https://a.test/__a'];
  for (const url of free) expect(await ask(JSON.stringify(url), fetch, undefined, 'desktop')).toMatch(/^200 /);
  await ask('"http://localhost:9/__a"', fetch);
  expect(answers).toEqual([...free, 'http://localhost:9/__a']); // elsewhere nothing answers there
});

test('in the desktop shell, only a request that reads is sent on', async () => {
  inDesktopShell();
  const fetch = vi.fn<Fetch>(async () => answerFrom('https://a.test/'));
  const redirects = async (platform?: 'desktop') => {
    fetch.mockClear();
    for (const method of ['get', 'HEAD', 'POST', 'x'])
      await ask(`"https://a.test/", { method: "${method}" }`, fetch, undefined, platform);
    return fetch.mock.calls.map(([, options]) => options?.redirect);
  };
  expect(await redirects('desktop')).toEqual(['follow', 'follow', 'manual', 'manual']);
  expect(await redirects()).toEqual(Array(4).fill('follow'));
  fetch.mockResolvedValue(Object.defineProperty(Response.error(), 'type', { value: 'opaqueredirect' }));
  expect(await ask('"https://a.test/", { method: "POST" }', fetch)).toBe('only GET and HEAD follow a redirect here');
});

test('an answer without end is given up', async () => {
  const part = new Uint8Array(16 * 1024 * 1024);
  const fetch: Fetch = async () => new Response(new ReadableStream({ pull: (controller) => controller.enqueue(part) }));
  expect(await ask('"https://a.test/"', fetch)).toBe('the answer is larger than 64 MB');
});

test('a request ends with its time, of a second at least, or with its plugin', async () => {
  const limits: number[] = [];
  const { timeout } = AbortSignal;
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    limits.push(ms);
    return timeout.call(AbortSignal, ms === 1000 ? 5 : ms);
  });
  let signal: AbortSignal | null | undefined;
  const fetch: Fetch = (_url, options) =>
    new Promise((_, reject) => {
      signal = options?.signal;
      signal?.addEventListener('abort', () => reject(signal?.reason));
    });
  expect(await ask('"https://a.test/", { timeout: 10 }', fetch)).toBe('the request timed out');
  const permissions = ['network'];
  const plugin = await startPlugin('quarl.net.fetch("https://a.test/");', {
    host: { fetch },
    manifest: { permissions },
  });
  expect([limits.at(-1), signal?.aborted]).toEqual([30_000, false]);
  plugin.stop();
  expect(signal?.aborted).toBe(true);
});

test('a socket tells what comes, in its order, and closes with its plugin', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as { port: number };
  const closed = new Promise((resolve) => {
    server.on('connection', (socket) => {
      socket.on('close', resolve);
      socket.on('message', (text) => {
        socket.send(Buffer.from([1, 2, 3]));
        socket.send(String(text));
      });
    });
  });
  const { WebSocket } = await import('ws');
  const plugin = await startPlugin(
    `const socket = quarl.net.socket('ws://127.0.0.1:${port}/');
    try { socket.send('early'); } catch (error) { console.log(error.message); }
    socket.on('open', () => socket.send({ a: 1 })).on('message', (data) => console.log(data));`,
    { host: { WebSocket: WebSocket as never }, manifest: { permissions: ['network'] } },
  );
  await eventually(() => expect(plugin.log).toHaveLength(4));
  expect(logOf(plugin)).toEqual(['INFO the socket is not open', 'INFO Started Test 1.0', 'INFO AQID', 'INFO {"a":1}']);
  plugin.stop();
  await closed;
  expect(plugin.log).toHaveLength(4);
  server.close();
});

test('plugins hear of received frames in words, whatever their form', () => {
  const { xml, protobuf } = frames.person;
  const person = {
    kind: 'item',
    uid: 'ANDROID-1',
    callsign: 'Tom',
    lat: 47.25,
    lon: 11.5,
    course: 350.5,
    via: 'server',
  };
  expect(toPluginCotEvent(xml, 'server')).toMatchObject({ ...person, xml });
  const bytes = decodeBase64(protobuf);
  const framed = new Uint8Array([191, 1, 191, ...bytes]);
  expect(toPluginCotEvent(framed, 'server')).toMatchObject({ ...person, xml: '' });
  expect(toPluginCotEvent('no event', 'radio')).toEqual({ xml: 'no event', via: 'radio', kind: 'other' });
  expect(toPluginCotEvent('', 'radio')).toBeNull();
});
