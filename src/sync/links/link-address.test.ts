import { expect, test } from 'vitest';
import { canOpenLanConnections, readLinkAddress } from './link-address';

const plain = { protocol: 'http:', hostname: '10.0.0.5' };
const secure = { protocol: 'https:', hostname: 'maps.example' };

test.each([
  [' 192.168.1.100:8080 ', 'ws://192.168.1.100:8080'],
  ['relay.local', 'ws://relay.local:8090'],
  ['WS://relay.local/team', 'ws://relay.local:8090/team'],
  ['http://10.0.0.5:80', 'ws://10.0.0.5:80'],
  ['wss://relay.example/a?b=c', 'wss://relay.example/a?b=c'],
  ['[fe80::1]', 'ws://[fe80::1]:8090'],
])('%s is opened as %s', (typed, address) => {
  expect(readLinkAddress(typed, { ws: 8090 }, plain)).toBe(address);
});

test.each(['', 'ws://', 'tcp://10.0.0.5:80', 'two words', '10.0.0.5:8080#a'])('"%s" is no address', (typed) => {
  expect(() => readLinkAddress(typed, {}, plain)).toThrow('invalid');
});

test('a page from the internet says at once that it can open no plain address, except on this device', () => {
  expect(() => readLinkAddress('192.168.1.100:8080', {}, secure)).toThrow('secure page');
  expect(readLinkAddress('localhost:8080', {}, secure)).toBe('ws://localhost:8080');
  expect(readLinkAddress('wss://relay.example', {}, secure)).toBe('wss://relay.example');
  expect(canOpenLanConnections({ protocol: 'https:', hostname: 'localhost' })).toBe(true);
});
