// `npm run bench`: what the app adds to the bare renderer, how it bears a map full of items, and how fast its archives
// are. Everything is measured in one run, together with what it is compared to, so that the machine counts for both.
import { spawn } from 'node:child_process';
import { availableParallelism, loadavg } from 'node:os';
import { parseArgs } from 'node:util';
import { chromium } from '@playwright/test';
import { build } from 'vite';
import { testBrowserPath } from '../scripts/chromium.mjs';
import { measureArchives } from './archives.mjs';
import { pace } from './figures.mjs';
import { measureFollowing } from './follow.mjs';
import { measureItems } from './items.mjs';
import { measureMap, measureWorkspace } from './map.mjs';
import { measurePaper } from './paper.mjs';
import { measurePeople } from './people.mjs';
import { measureItemsPanel, measurePositions } from './phone.mjs';
import { measureIdlePlugins, measurePluginPoints } from './plugins.mjs';
import { measurePoints } from './points.mjs';
import { measureStart } from './start.mjs';
import { measureSync } from './sync.mjs';
import { measureShadedMap, measureShading } from './terrain.mjs';
import { writeTiles } from './write-tiles.mjs';

const groups = {
  start: { about: 'the first complete map, and the longest task until then', measures: [measureStart] },
  map: { about: 'panning and zooming', measures: [measureMap, measureWorkspace] },
  position: { about: 'following the user, and drawing a position', measures: [measureFollowing, measurePositions] },
  people: { about: 'a team on the map', measures: [measurePeople] },
  terrain: { about: 'slope angle, and sun and shade', measures: [measureShading, measureShadedMap] },
  items: { about: '10,000 map items', measures: [measureItems, measureItemsPanel] },
  sync: { about: 'a full map that is kept the same on all devices', measures: [measureSync] },
  points: { about: '50,000 points of interest', measures: [measurePoints] },
  plugins: { about: 'points of a plugin, and plugins that wait', measures: [measurePluginPoints, measureIdlePlugins] },
  paper: { about: 'files and printed sheets', measures: [measurePaper] },
  archives: { about: 'offline map archives', measures: [(_browser, address) => measureArchives(address)] },
};
const longestRun = 10; // minutes

const { values, positionals } = parseArgs({ options: { help: { type: 'boolean' } }, allowPositionals: true });
const unknown = positionals.filter((name) => !Object.hasOwn(groups, name));
if (unknown.length > 0) console.error(`There is no group ${unknown.join(', ')}.\n`);
if (values.help || unknown.length > 0) {
  const list = Object.entries(groups).map(([name, { about }]) => `  ${name.padEnd(10)}${about}`);
  console.log(
    `npm run bench                 measures everything briefly, in ${longestRun} minutes at most\nnpm run bench -- items paper  measures these groups thoroughly:\n\n${list.join('\n')}`,
  );
  process.exit(unknown.length > 0 ? 1 : 0);
}

pace.isHurried = positionals.length === 0;
const started = performance.now();
const minutes = () => (performance.now() - started) / 60_000;

const port = Number(process.env.TEST_PORT ?? 4822);
const address = `http://localhost:${port}`;

/**
 * The scripts of the measurements load by themselves, and not where the start is measured: they would bring
 * half of the app into its first view.
 */
const openApp = {
  name: 'open-app-for-bench',
  transform: (code, id) =>
    id.endsWith('/src/app/main.ts') ? `${code}\nif (!globalThis.isAlone) import('/bench/page-scripts.ts');` : undefined,
};

const [load] = loadavg();
if (load > availableParallelism() / 4) {
  console.log(`Other programs keep this machine busy (load ${load.toFixed(1)}): only ratios of the main thread count.`);
}
console.log('Building the app …');
process.env.VITE_SERVICES = JSON.stringify({ shortbreadTiles: `${address}/assets/tiles/{z}/{x}/{y}` });
await build({ logLevel: 'warn', plugins: [openApp] });
// Beside the app: what lies in its folder for assets is kept by the browser without asking the server again.
await build({
  root: 'bench',
  configFile: false,
  logLevel: 'error',
  worker: { format: 'es' },
  build: {
    target: 'es2022',
    outDir: '../dist',
    emptyOutDir: false,
    rolldownOptions: { input: ['bench/bare.html', 'bench/archives.html'] },
  },
});
await writeTiles('dist/assets/tiles');
const server = spawn(process.execPath, ['scripts/start.mjs', '--no-build', '--port', String(port)]);
await new Promise((resolve) => server.stdout.once('data', resolve));

/** A busy machine would go on for hours. */
const timeUp = new Promise((resolve) => {
  if (pace.isHurried) setTimeout(resolve, (longestRun - minutes()) * 60_000 - 5000, 'late').unref();
});

/** One that fails leaves the others. False when the time is up. */
async function measureGroup(measures) {
  for (const measure of measures) {
    const browser = await chromium.launch({ executablePath: testBrowserPath() });
    try {
      if ((await Promise.race([measure(browser, address), timeUp])) === 'late') return false;
    } catch (error) {
      console.error(`${measure.name} failed:`, error);
      process.exitCode = 1;
    } finally {
      await browser.close();
    }
  }
  return true;
}

const names = positionals.length > 0 ? positionals : Object.keys(groups);
const left = [...names];
try {
  for (const [index, name] of names.entries()) {
    console.log(`\n[${index + 1}/${names.length}] ${name}: ${groups[name].about}`);
    if (!(await measureGroup(groups[name].measures))) break;
    left.shift();
    console.log(`(${minutes().toFixed(1)} minutes so far)`);
  }
} finally {
  server.kill();
}
console.log(`\nMeasured in ${minutes().toFixed(1)} minutes.`);
if (left.length > 0) console.log(`The time was up before these: npm run bench -- ${left.join(' ')}`);
process.exit(); // ends what the time has cut short
