// Runs every check and test, and ends with what has failed and one line that sums them up.
import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { relative } from 'node:path';

const results = 'node_modules/.test';
rmSync(results, { recursive: true, force: true });

const run = (command, environment = {}) =>
  spawnSync(command, { shell: true, stdio: 'inherit', env: { ...process.env, ...environment } }).status === 0;

function readResults(name) {
  try {
    return JSON.parse(readFileSync(`${results}/${name}.json`, 'utf8'));
  } catch {
    return undefined; // the runner ended before it wrote them
  }
}

const steps = [
  ['Lint', () => run('npx biome ci .')],
  ['Types', () => run('npx tsc')],
  ['Architecture', () => run('node scripts/check-architecture.mjs')],
  ['English catalogue', () => run('node scripts/texts.mjs --check')],
  [
    'Unit and browser tests',
    () => run(`npx vitest run --reporter=default --reporter=json --outputFile=${results}/vitest.json`),
  ],
  [
    'Journeys',
    () => run('npx playwright test --reporter=list,json', { PLAYWRIGHT_JSON_OUTPUT_NAME: `${results}/journeys.json` }),
  ],
];
const failedSteps = steps.filter(([, passes]) => !passes()).map(([name]) => name);

const modules = readResults('vitest');
const journeys = readResults('journeys')?.stats;
const passed = (modules?.numPassedTests ?? 0) + (journeys?.expected ?? 0) + (journeys?.flaky ?? 0);
const failed = (modules?.numFailedTests ?? 0) + (journeys?.unexpected ?? 0);
// Said again, since the journeys' lines have pushed it out of sight, and out of a log that keeps only its end.
for (const { name, assertionResults } of modules?.testResults ?? []) {
  for (const { fullName, failureMessages } of assertionResults.filter(({ status }) => status === 'failed')) {
    console.log(`\n${relative('.', name)} › ${fullName}\n${failureMessages.join('\n').slice(0, 1500)}`);
  }
}
if (failedSteps.length > 0) console.log(`\nFailed: ${failedSteps.join(', ')}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failedSteps.length === 0 && modules && journeys ? 0 : 1;
