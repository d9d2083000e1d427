import { beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../testing/eventually';
import { fetchWorldTile } from './world-tiles';

const service = vi.fn<(url: string) => Promise<Response>>();
const serviceReturns = vi.fn();
const fetchTile = async (address: string, signal = new AbortController().signal) =>
  (await fetchWorldTile(`quarl-shortbread://${address}|https://tiles.test/${address}`, signal, serviceReturns)).data;
const unreachable = () => Promise.reject(new TypeError('Failed to fetch'));
const answer =
  (body: string, status = 200, type = 'text/plain') =>
  async () =>
    new Response(body, { status, headers: { 'Content-Type': type } });
const text = (tile: ArrayBuffer) => new TextDecoder().decode(tile);

beforeEach(() => {
  const fetchFile = globalThis.fetch;
  vi.stubGlobal('fetch', (url: string) => (url.startsWith('https://tiles.test') ? service(url) : fetchFile(url)));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  serviceReturns.mockReset();
  service.mockReset();
});

test('the service’s tiles are passed on, and what it doesn’t have is empty', async () => {
  service.mockImplementation(answer('from the service'));
  expect(text(await fetchTile('9/1/2'))).toBe('from the service');
  service.mockImplementation(answer('<html>not found', 404, 'text/html'));
  expect((await fetchTile('9/1/3')).byteLength).toBe(0);
  service.mockImplementation(answer('broken', 500));
  await expect(fetchTile('9/1/4')).rejects.toMatchObject({ status: 500 });
});

test.each([
  ['without the service', unreachable],
  ['when a sign-in page comes in its place', answer('<html>Sign in', 200, 'text/html')],
])('%s, coarse tiles come from the app’s world map and deeper ones from their parents', async (_, reply) => {
  service.mockImplementation(reply);
  expect((await fetchTile('2/2/1')).byteLength).toBeGreaterThan(1000);
  await expect(fetchTile('6/32/22')).rejects.toMatchObject({ status: 404 });
  expect(service).toHaveBeenCalledOnce();
});

test('without the service, a tile that was seen before is shown again, and doesn’t pass for its return', async () => {
  const seen = 'https://tiles.test/9/5/6';
  await (await caches.open('quarlith-tiles-readable-v1')).put(seen, new Response('seen before'));
  // As the service worker does
  service.mockImplementation((url) => (url === seen ? answer('seen before')() : unreachable()));
  await expect(fetchTile('10/10/12')).rejects.toMatchObject({ status: 404 });
  expect(text(await fetchTile('9/5/6'))).toBe('seen before');
  await vi.advanceTimersByTimeAsync(15_000);
  expect(service).toHaveBeenCalledTimes(3); // and it is asked for on
  expect(serviceReturns).not.toHaveBeenCalled();
});

test('a service that doesn’t answer is given up after a while, and reported when it is back', async () => {
  service.mockImplementation(() => new Promise(() => {}));
  vi.stubGlobal('fetch', hangingFetch(globalThis.fetch));
  const tile = fetchTile('2/2/1');
  await vi.advanceTimersByTimeAsync(5000);
  expect((await tile).byteLength).toBeGreaterThan(1000);

  await vi.advanceTimersByTimeAsync(10_000);
  expect(serviceReturns).not.toHaveBeenCalled();
  service.mockImplementation(answer('tile'));
  await vi.advanceTimersByTimeAsync(60_000);
  await eventually(() => expect(serviceReturns).toHaveBeenCalledOnce());
  expect(text(await fetchTile('2/2/1'))).toBe('tile');
});

/** A request that nobody answers still ends when it is aborted. */
const hangingFetch = (fetch: typeof globalThis.fetch) => (url: string, options?: RequestInit) =>
  Promise.race([
    fetch(url, options),
    new Promise<never>((_, reject) => {
      options?.signal?.addEventListener('abort', () => reject(new DOMException('Aborted', 'AbortError')));
    }),
  ]);
