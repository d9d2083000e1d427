/** What the measurements of plugins do in the app's page. What runs plugins loads when it is asked for. */
import { strToU8, zipSync } from 'fflate';
import type { GeoJSONSource } from 'maplibre-gl';
import { currentMap, type MapView } from '../src/map/map-view';
import type { Sandbox } from '../src/plugins/engine/engine';
import { pluginManager } from '../src/plugins/running';

async function install(id: string, code: string, permissions: string[] = []): Promise<void> {
  const manager = await pluginManager();
  manager.ask = async () => true;
  const manifest = JSON.stringify({ id, name: id, version: '1', permissions });
  const files = { 'plugin.json': strToU8(manifest), 'main.js': strToU8(code) };
  await manager.install(zipSync(files) as Uint8Array<ArrayBuffer>);
}

/** Ten plugins that wait for something, one of them for changes of map items. They start with the page from then on. */
async function installIdle(): Promise<void> {
  const code = 'setInterval(() => {}, 60_000); quarl.map.on("click", () => {});';
  for (let number = 1; number < 10; number++) await install(`idle.p${number}`, code);
  await install('idle.p10', 'quarl.items.on(() => {});', ['items']);
}

async function countRunning(): Promise<number> {
  const { entries } = await pluginManager();
  return entries.filter(({ runtime }) => runtime?.running).length;
}

/** In both engines: 5,000 points that move with each round. */
const makePoints = `(round) => Array.from({ length: 5000 }, (_, id) => ({
  lat: 44 + ((id * 0.754877 + round * 0.1) % 4), lon: 4 + ((id * 0.569841 * 8 + round * 0.1) % 8), name: 'Point ' + id,
}))`;

/** The engine alone, with code that hands the points over as a plugin's are. */
async function openBareEngine(): Promise<Sandbox> {
  const { createSandbox } = await import('../src/plugins/engine/engine');
  const sandbox = await createSandbox({ isOver: () => false, readModule: () => '', host: () => '' });
  sandbox.install(`(host, scope) => {
    const make = ${makePoints};
    scope.__quarlDispatch = (round) => host('points', JSON.stringify({ layer: 'P', points: make(round) }));
  }`);
  return sandbox;
}

async function waitForPoints(map: MapView, source: string): Promise<void> {
  while (!map.isSourceLoaded(source)) await new Promise((resolve) => map.once('sourcedata', resolve));
  await new Promise((resolve) => map.once('render', resolve).triggerRepaint());
}

/**
 * Returns what tells how long the points take, from the call within the engine until they are on the map: those of a
 * plugin, or ready ones that the renderer gets while the bare engine hands over the same text.
 */
async function preparePoints(): Promise<(by: 'plugin' | 'engine', round: number) => Promise<number>> {
  const draw = `const make = ${makePoints}; quarl.map.on('click', ({ lat }) => quarl.map.points('P', make(lat)));`;
  await install('points.p', draw);
  const manager = await pluginManager();
  const engine = await openBareEngine();
  const map = currentMap() as MapView;
  map.jumpTo({ center: [8, 46], zoom: 6 });
  const drawByPlugin = (round: number): void => manager.deliver('click', { lat: round, lon: 0 });
  drawByPlugin(0);
  const [id] = Object.keys(map.getStyle().sources).filter((name) => name.startsWith('qp-'));
  const source = map.getSource(id) as GeoJSONSource;
  return async (by, round) => {
    drawByPlugin(round);
    await waitForPoints(map, id);
    const ready = await source.getData();
    drawByPlugin(round + 0.5);
    await waitForPoints(map, id);
    const begin = performance.now();
    if (by === 'plugin') drawByPlugin(round);
    else {
      engine.enter('__quarlDispatch', [round]);
      source.setData(ready);
    }
    await waitForPoints(map, id);
    return performance.now() - begin;
  };
}

let timePoints: ReturnType<typeof preparePoints> | undefined;

Object.assign(globalThis, {
  pluginBench: {
    installIdle,
    countRunning,
    async timePoints(by: 'plugin' | 'engine', round: number): Promise<number> {
      timePoints ??= preparePoints();
      return (await timePoints)(by, round);
    },
  },
});
