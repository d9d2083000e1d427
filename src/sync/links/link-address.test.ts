import { expect, test } from 'vitest';
import { canOpenLanConnections, readLinkAddress } from './link-address';

const plain = { protocol: 'http:', hostname: '10.0.0.5' };
const secure = { protocol: 'https:', hostname: 'maps.example' };

test.each([
  [' 192.168.1.100:8080 ', 'ws://192.168.1.100:8080'],
  ['relay.local', 'ws://relay.local:8080'],
  ['WS://relay.local/team', 'ws://relay.local:8080/team'],
  ['http://10.0.0.5:80', 'ws://10.0.0.5:80'],
  ['wss://relay.example/a?b=c', 'wss://relay.example/a?b=c'],
  ['[fe80::1]', 'ws://[fe80::1]:8080'],
])('%s is opened as %s', (typed, address) => {
  expect(readLinkAddress(typed, 'relay', plain)).toBe(address);
});

test('a relay of TAK has its own port, encrypted too', () => {
  expect(readLinkAddress('wss://tak.example', 'tak', plain)).toBe('wss://tak.example:8090');
});

test.each(['', 'ws://', 'tcp://10.0.0.5:80', 'two words', '10.0.0.5:8080#a'])('"%s" is no address', (typed) => {
  expect(() => readLinkAddress(typed, 'relay', plain)).toThrow('invalid');
});

test('a page from the internet says at once that it can open no plain address, except on this device', () => {
  expect(() => readLinkAddress('192.168.1.100:8080', 'relay', secure)).toThrow('secure page');
  expect(readLinkAddress('localhost:8080', 'relay', secure)).toBe('ws://localhost:8080');
  expect(readLinkAddress('wss://relay.example', 'relay', secure)).toBe('wss://relay.example');
  expect(canOpenLanConnections({ protocol: 'https:', hostname: 'localhost' })).toBe(true);
});
