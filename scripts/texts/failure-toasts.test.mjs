/*
 * Parses the modules under `src` and looks for `showToast` calls whose message comes straight from
 * a translate function. The literal English texts of that message go through `resolveToastPolicy`,
 * and a call whose text is to be shown needs a `type` among its options. Messages held in a
 * variable are passed over.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { parseSync, Visitor } from 'oxc-parser';
import { expect, test } from 'vitest';
import { resolveToastPolicy } from '../../src/ui/toasts';
import { literalTexts } from './read-code.mjs';

/** The toasts whose English words read as a failure and that have no type. */
function findUntypedFailures(source, file) {
  const found = [];
  new Visitor({
    CallExpression({ callee, arguments: [message, options], start }) {
      if (callee.name !== 'showToast' || !/^translate/.test(message?.callee?.name ?? '')) return;
      const isTyped = options?.properties?.some((property) => property.key?.name === 'type');
      const isFailure = literalTexts(message.arguments[0]).some((text) => resolveToastPolicy(text).show);
      if (isFailure && !isTyped) found.push(`${file}:${source.slice(0, start).split('\n').length}`);
    },
  }).visit(parseSync(file, source).program);
  return found;
}

test('every failure toast has a type, or it would be dropped in other languages', () => {
  // Shows that the search finds a fault at all; otherwise the empty list expected below would
  // prove nothing.
  expect(
    findUntypedFailures("showToast(translateText('Import failed: {error}', { error }), 9000)", 'a.ts'),
  ).toHaveLength(1);
  const files = readdirSync('src', { recursive: true }).filter((file) => /(?<!\.test)\.ts$/.test(file));
  expect(files.flatMap((file) => findUntypedFailures(readFileSync(`src/${file}`, 'utf8'), `src/${file}`))).toEqual([]);
});
