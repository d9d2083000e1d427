import { expect, test } from 'vitest';
import { isWebPage } from './fetch-data';

const page = '<!DOCTYPE html><title>Sign in</title>';

test.each([
  ['a sign-in page', page, 'text/html; charset=utf-8', 200, true],
  ['an older one that begins with a remark', `\n<!-- hotspot -->\n<HTML lang="de">`, 'Text/HTML', 200, true],
  ['a font that the server calls a page', '\0\x01\0glyphs', 'text/html', 200, false],
  ['data that quotes a page further on', `{"a": "${' '.repeat(2000)}<html>"}`, 'text/html', 200, false],
  ['a picture with a page in its text', page, 'image/svg+xml', 200, false],
  ['the page for what isn’t there', page, 'text/html', 404, false],
])('%s', async (_, body, type, status, expected) => {
  const response = new Response(body, { status, headers: { 'Content-Type': type } });
  expect(await isWebPage(response)).toBe(expected);
  expect(await response.text()).toBe(body);
});
