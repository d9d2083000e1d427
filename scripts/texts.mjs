// Collects the texts of code and page into the English catalogue.
//   npm run texts                 writes src/catalog/en.ts
//   npm run texts -- --missing    also lists the keys of the translations that have no text yet
//   npm run texts -- --check      writes nothing and fails when the catalogue is out of date
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import * as manual from './i18n-manual.mjs';
import { makeCatalog, writeCatalog } from './texts/make-catalog.mjs';
import { readCode } from './texts/read-code.mjs';
import { readMarkup } from './texts/read-markup.mjs';
import { languages } from './texts/translation-rules.mjs';

const catalogFile = 'src/catalog/en.ts';
const listFiles = (folder) => readdirSync(folder, { recursive: true }).map((file) => `${folder}/${file}`);

const files = ['index.html', ...listFiles('public'), ...listFiles('src')]
  .filter((file) => /\.(html|ts)$/.test(file) && !/\.test\.ts$|^src\/(catalog|testing)\//.test(file))
  .sort();
const found = files.map((file) => (file.endsWith('.ts') ? readCode : readMarkup)(readFileSync(file, 'utf8'), file));
const translatedKeys = new Set(languages.de.keys);
const { entries, faults } = makeCatalog(found, manual, translatedKeys);
const catalog = writeCatalog(entries);

for (const fault of faults) console.error(fault);
if (faults.length > 0) {
  console.error(`\n${faults.length} texts to mend; ${catalogFile} stays as it is.`);
  process.exitCode = 1;
} else if (process.argv.includes('--check')) {
  if (!existsSync(catalogFile) || readFileSync(catalogFile, 'utf8') !== catalog) {
    console.error(`${catalogFile} is out of date: run \`npm run texts\`.`);
    process.exitCode = 1;
  }
} else {
  writeFileSync(catalogFile, catalog);
}

const missing = [...translatedKeys].filter((key) => !entries.has(key));
console.log(
  `${entries.size} English texts. ${missing.length} of the ${translatedKeys.size} keys of the translations have no text yet.`,
);
if (process.argv.includes('--missing')) console.log(missing.join('\n'));
