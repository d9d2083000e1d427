/*
 * Checks the search for a bridge from the guessed gateway to the whole of `discoverBridge`. Fake
 * sockets are passed in through `connect`, so no network is touched and each test decides which
 * socket opens, and when.
 */
import { expect, test, vi } from 'vitest';
import { buildBridgeCandidates, discoverBridge, gatewayGuess, probeFirstOpen } from './bridge-search';

test.each([
  ['192.168.1.23', '192.168.1.1'],
  ['10.0.0.1', null],
  ['127.0.0.5', null],
  ['192.168.1', null],
  ['192.168.1.300', null],
  ['1f3.local', null],
])('the gateway of %s is taken to be %s', (address, gateway) => {
  expect(gatewayGuess(address)).toBe(gateway);
});

test('the own networks come first, each address once', () => {
  const localIps = ['192.168.4.20', '192.168.1.23'];
  const hosts = ['192.168.4.1', '192.168.1.1', 'pi.local', '127.0.0.1', '10.42.0.1', '192.168.50.1', '172.24.1.1'];
  expect(buildBridgeCandidates({ localIps, hostname: 'pi.local', port: 8080 })).toEqual(
    hosts.map((host) => `ws://${host}:8080`),
  );
});

const makeSocket = () => ({ onopen: () => {}, close: vi.fn() });

test('the first socket that opens wins, and all are closed', async () => {
  // Hides the warning for 'bad', whose `connect` throws. The search must go on with the rest.
  vi.spyOn(console, 'warn').mockReturnValue();
  const sockets = new Map(['a', 'b'].map((url) => [url, makeSocket()]));
  const connect = (url: string) => (sockets.get(url) ?? expect.fail('refused')) as unknown as WebSocket;
  const found = probeFirstOpen(['bad', 'a', 'b'], { connect });
  // The handlers are set before `probeFirstOpen` first waits, so they can be called at once. 'b'
  // wins although 'a' stands first in the list.
  sockets.get('b')?.onopen();
  sockets.get('a')?.onopen();
  expect(await found).toBe('b');
  for (const { close } of sockets.values()) expect(close).toHaveBeenCalled();
});

test('a search ends without a bridge, and a page from the internet tries none', async () => {
  const connect = vi.fn(() => makeSocket() as unknown as WebSocket);
  const search = { connect, timeoutMs: 5 };
  expect(await discoverBridge({ ...search, origin: { protocol: 'https:', hostname: 'maps.example' } })).toBeNull();
  expect(connect).not.toHaveBeenCalled();
  expect(await discoverBridge({ ...search, origin: { protocol: 'http:', hostname: 'localhost' } })).toBeNull();
  expect(connect).toHaveBeenCalledTimes(5);
});
