/*
 * Checks which links a page's own protocol rules out; a notice means refused, undefined means the
 * link can work.
 */
import { expect, test, vi } from 'vitest';
import { insecureLinkNotice } from './insecure-links';

// `localhost` is exempt only when a colon or slash follows, so localhost.example is refused.
test.each([
  ['https:', 'http://a.example/map', true],
  ['https:', 'HTTP://localhost.example', true],
  ['https:', 'http://localhost:8080/map', false],
  ['https:', 'https://a.example', false],
  ['http:', 'http://192.168.1.7/map', false],
])('on a page of %s, %s is refused: %s', (protocol, url, isRefused) => {
  vi.stubGlobal('location', { protocol });
  expect(insecureLinkNotice(url) !== undefined).toBe(isRefused);
});
