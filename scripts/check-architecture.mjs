// The rules of ARCHITECTURE.md that the linter has no rule for.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { allActions } from './feature-actions.mjs';

/** A module imports from its own folder and from those before it. */
const layers = [
  ...'core archives ui map objects location offline terrain overlays exchange'.split(' '),
  ...'sync/links sync/session sync/chat sync/peer-markers sync/drones sync/tak sync/radio sync/panel sync'.split(' '),
  ...'account plugins shell workers app'.split(' '),
];
/**
 * The first match wins, so `sync/chat/a.ts` gets the place of `sync/chat`, 12, while a file right
 * in `sync` falls through to `sync`, 18. The subfolders must stay ahead of their parent for this.
 * A file in none of the folders gets -1.
 */
const layerOf = (file) => layers.findIndex((layer) => file.startsWith(`${layer}/`));

/**
 * Each row holds a pattern, the words of the fault and, for some, the start of the paths that may
 * break the rule: a file, or a folder such as `testing/`. The patterns see one line at a time, so
 * `^` means the start of a line and an indented `let` passes.
 */
const forbidden = [
  [/\b(inner|outer)HTML\b|insertAdjacentHTML/, 'makes markup from text; use ui/markup'],
  [/\bunsafeHTML\b/, 'only ui/markup inserts ready markup', 'ui/markup.ts'],
  [/^(export )?let /, 'keeps state outside moduleState'],
  [/\bcaches\??\.match\(/, 'can silence all caches when the tab crashes; use core/find-in-cache'],
  [
    /\bURL\.(canP|p)arse\(|\bAbortSignal\.any\(|\.checkVisibility\(/,
    'fails in older browsers; use core/older-browsers',
    'core/older-browsers.ts',
  ],
  [/\bResponse\.json\(/, 'fails on iOS 16; use new Response(JSON.stringify(…))', 'testing/'],
];

const faults = [];
const modules = readdirSync('src', { recursive: true }).filter(
  (file) => /\.ts$/.test(file) && !/\.test\.ts$/.test(file),
);

for (const file of modules) {
  const layer = layerOf(file);
  readFileSync(join('src', file), 'utf8')
    .split('\n')
    .forEach((line, index) => {
      const place = `src/${file}:${index + 1}`;
      // Takes relative paths in single quotes, from static and dynamic imports. An import over
      // several lines is caught at the line with its `from`.
      const [, imported] = line.match(/(?:from|import)\s*\(?\s*'(\.[^']+)'/) ?? [];
      // A file outside the layers may import anything, and an import that leads outside them has
      // -1, which is never higher. From `ui/a.ts`, `'../map/b'` becomes `map/b`: 3 is above 2, so
      // it is a fault.
      if (layer >= 0 && imported && layerOf(join(dirname(file), imported)) > layer)
        faults.push(`${place} imports upward: ${imported}`);
      for (const [pattern, reason, exception] of forbidden) {
        if (pattern.test(line) && !(exception && file.startsWith(exception))) faults.push(`${place} ${reason}`);
      }
    });
}

// One such rule anywhere has the browser restyle the whole page whenever an element comes, goes or opens.
for (const file of readdirSync('src', { recursive: true }).filter((name) => name.endsWith('.css'))) {
  // `.a:has(.b) > *` matches and `.a:has(.b) .c` doesn't. Without the flag `g`, only the first
  // such rule of a file is reported.
  const [rule] = readFileSync(join('src', file), 'utf8').match(/.*:has\(.*\)( [>~+])? (\*|:not\().*/) ?? [];
  if (rule) faults.push(`src/${file} doesn't name the elements that it changes: ${rule.trim()}`);
}

// Each call to a feature reaches one.
const code = modules.map((file) => readFileSync(join('src', file), 'utf8')).join('\n');
const markup = readdirSync('src', { recursive: true })
  .filter((file) => file.endsWith('.html'))
  .map((file) => readFileSync(join('src', file), 'utf8'))
  .join('\n');
const findAll = (text, pattern) => [...text.matchAll(pattern)].map(([, name]) => name);
const present = new Set([...findAll(code, /\b(\w+)\.connect\(/g), ...allActions()]);
/**
 * Names are called by hooks, by page and loaded actions in code, and by data attributes in markup.
 * As a set, each missing name is reported once.
 */
const called = new Set([
  ...findAll(code, /^export const (\w+) = hook\(/gm),
  ...findAll(code, /\b(?:pageAction|loadedAction)(?:<[^;]*?>)?\(\s*'(\w+)'/g),
  ...findAll(markup, /\sdata-(?:click|change|input|close)="(\w+)"/g),
]);
for (const name of called) if (!present.has(name)) faults.push(`${name} is called, but no feature has it`);

for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
