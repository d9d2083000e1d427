// The rules of ARCHITECTURE.md that the linter has no rule for.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

/** A module imports from its own folder and from those before it. */
const layers =
  'core archives ui map objects location offline terrain overlays exchange sync account plugins shell workers app'.split(
    ' ',
  );

const forbidden = [
  [/\b(inner|outer)HTML\b|insertAdjacentHTML/, 'makes markup from text; use ui/markup'],
  [/\bunsafeHTML\b/, 'only ui/markup inserts ready markup', 'ui/markup.ts'],
  [/^(export )?let /, 'keeps state outside moduleState'],
];

const faults = [];
const modules = readdirSync('src', { recursive: true }).filter(
  (file) => /\.ts$/.test(file) && !/\.test\.ts$/.test(file),
);

for (const file of modules) {
  const layer = layers.indexOf(file.split('/')[0]);
  readFileSync(join('src', file), 'utf8')
    .split('\n')
    .forEach((line, index) => {
      const place = `src/${file}:${index + 1}`;
      const [, imported] = line.match(/(?:from|import)\s*\(?\s*'(\.[^']+)'/) ?? [];
      const target = imported && relative('src', join('src', dirname(file), imported)).split('/')[0];
      if (layer >= 0 && layers.indexOf(target) > layer) faults.push(`${place} imports upward: ${imported}`);
      for (const [pattern, reason, exception] of forbidden) {
        if (pattern.test(line) && file !== exception) faults.push(`${place} ${reason}`);
      }
    });
}

for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
