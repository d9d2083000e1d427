/** What the measurements of plugins do in the app's page. What runs plugins loads when it is asked for. */
import { strToU8, zipSync } from 'fflate';
import type { GeoJSONSource } from 'maplibre-gl';
import { currentMap, type MapView } from '../src/map/map-view';
import { pluginManager } from '../src/plugins/running';

/** In both engines: 5,000 points that move with each round. */
const makePoints = `(round) => Array.from({ length: 5000 }, (_, id) => ({
  lat: 44 + ((id * 0.754877 + round * 0.1) % 4), lon: 4 + ((id * 0.569841 * 8 + round * 0.1) % 8), name: 'Point ' + id,
}))`;

async function install(id: string, code: string, permissions: string[] = []): Promise<void> {
  const manager = await pluginManager();
  manager.ask = async () => true;
  const manifest = JSON.stringify({ id, name: id, version: '1', permissions });
  await manager.install(
    zipSync({ 'plugin.json': strToU8(manifest), 'main.js': strToU8(code) }) as Uint8Array<ArrayBuffer>,
  );
}

async function waitForSource(map: MapView, id: string): Promise<void> {
  while (!map.isSourceLoaded(id)) await new Promise((resolve) => map.once('sourcedata', resolve));
  await new Promise((resolve) => map.once('render', resolve).triggerRepaint());
}

const source = 'qp-1';

const bench = {
  /** Ten plugins that wait for something, one of them for changes of map items. They start with the page from then on. */
  async installIdle(): Promise<void> {
    const code = 'setInterval(() => {}, 60_000); quarl.map.on("click", () => {});';
    for (let number = 1; number < 10; number++) await install(`idle.p${number}`, code);
    await install('idle.p10', 'quarl.items.on(() => {});', ['items']);
  },
  async countRunning(): Promise<number> {
    const { entries } = await pluginManager();
    return entries.filter(({ runtime }) => runtime?.running).length;
  },

  /** Returns how long each of the two took, from the call within the engine until the points are on the map. */
  async preparePoints(): Promise<void> {
    await install(
      'points.p',
      `const make = ${makePoints}; quarl.map.on('click', ({ lat }) => quarl.map.points('P', make(lat)));`,
    );
    const { createSandbox } = await import('../src/plugins/engine/engine');
    const sandbox = await createSandbox({ isOver: () => false, readModule: () => '', host: () => '' });
    sandbox.install(`(host, scope) => {
      const make = ${makePoints};
      scope.__quarlDispatch = (round) => host('points', JSON.stringify({ layer: 'P', points: make(round) }));
    }`);
    const manager = await pluginManager();
    const map = currentMap() as MapView;
    map.jumpTo({ center: [8, 46], zoom: 6 });
    const draw = (round: number): void => manager.deliver('click', { lat: round, lon: 0 });
    draw(0);
    const readData = () => (map.getSource(source) as GeoJSONSource).getData();
    Object.assign(bench, {
      async showPoints(by: 'plugin' | 'engine', round: number): Promise<number> {
        draw(round);
        await waitForSource(map, source);
        const data = await readData();
        draw(round + 0.5);
        await waitForSource(map, source);
        const begin = performance.now();
        if (by === 'plugin') draw(round);
        else {
          sandbox.enter('__quarlDispatch', [round]);
          (map.getSource(source) as GeoJSONSource).setData(data);
        }
        await waitForSource(map, source);
        return performance.now() - begin;
      },
    });
  },
};

Object.assign(globalThis, { pluginBench: bench });
