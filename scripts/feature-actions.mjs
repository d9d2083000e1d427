// The page actions of the app, read from the code: what each `feature.ts` exports, but for `start`.
import { readdirSync, readFileSync } from 'node:fs';
import { parseSync } from 'oxc-parser';

export function actionsOf(file) {
  const { module } = parseSync(file, readFileSync(file, 'utf8'));
  const entries = module.staticExports.flatMap((statement) => statement.entries).filter(({ isType }) => !isType);
  const names = entries.map(({ exportName }) => exportName.name);
  if (names.includes(null)) throw new Error(`${file}: name each export, the app needs the names before it loads this`);
  return names.filter((name) => name !== 'start');
}

export const allActions = () =>
  readdirSync('src', { recursive: true })
    .filter((file) => file.endsWith('/feature.ts'))
    .flatMap((file) => actionsOf(`src/${file}`));
