/*
 * Compares the streaming parser with JSON.parse on a document with escapes, nesting and empty
 * containers, then checks joined numbers, a `__proto__` key and the error messages for malformed
 * texts. Input comes as bytes, strings or a Blob.
 */
import { expect, test } from 'vitest';
import { parseJsonStream, readJsonFile } from './json-stream';

const DOCUMENT = ' {"ключ\\n": [1, -2.5e3, true, null, "a\\u00e9\\ud83d\\ude00/\\/", {}, []], "b": 7}';

test('a document cut anywhere reads like the whole one', async () => {
  const bytes = new TextEncoder().encode(DOCUMENT);
  // Both ends are included, so one piece is empty at the first and the last cut. Cuts inside the
  // two-byte letters of the key test that the decoder carries half a character over.
  for (let cut = 0; cut <= bytes.length; cut++) {
    const value = await parseJsonStream([bytes.slice(0, cut), bytes.slice(cut)]);
    expect(value, `cut at ${cut}`).toEqual(JSON.parse(DOCUMENT));
  }
  expect(await parseJsonStream([...DOCUMENT])).toEqual(JSON.parse(DOCUMENT));
});

test('a file is read as a stream', async () => {
  expect(await readJsonFile(new Blob([DOCUMENT]))).toEqual(JSON.parse(DOCUMENT));
  // A chunk border ends no token, so two chunks make the one number 12.
  expect(await parseJsonStream(['1', '2'])).toBe(12);
  expect(await parseJsonStream(['1-2'])).toBeNaN();
});

test('a key named __proto__ is a key like others', async () => {
  const value = await parseJsonStream(['{"__proto__": {"isAdmin": true}}']);
  // An own key, with nothing inherited from its value, shows that the prototype stayed as it was.
  expect(Object.keys(value as object)).toEqual(['__proto__']);
  expect((value as { isAdmin?: boolean }).isAdmin).toBeUndefined();
});

test.each([
  ['', 'Unexpected end of JSON input'],
  ['[1', 'Unexpected end of JSON input'],
  ['"abc', 'Unexpected end of JSON input'],
  ['[1,]', 'Unexpected ]'],
  ['{"a":1,}', 'Unexpected }'],
  ['[1}', 'Unexpected }'],
  ['[1:2]', 'Unexpected :'],
  [',', 'Unexpected ,'],
  ['{1:2}', 'Object key must be a string'],
  ['{"a" "b"}', 'Unexpected value in object'],
  ['[1 2]', 'Unexpected value in array'],
  ['1 2', 'Unexpected trailing JSON value'],
  ['tru', 'Bad literal "tru" in JSON'],
  ['@', 'Unexpected character "@" in JSON'],
  ['"\\x"', 'Bad escape \\x in JSON string'],
  ['"\\u12g4"', 'Bad \\u escape in JSON string'],
])('%s fails with "%s"', async (text, message) => {
  await expect(parseJsonStream([text])).rejects.toThrow(new SyntaxError(message));
});
