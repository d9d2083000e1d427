/*
 * Short plugin scripts are started on one shared bus, and the tests compare what those scripts
 * logged. `join` uses the id as the plugin's name too, so a message that quotes a provider's name
 * shows the id. Topics are heard before `emitTopic` returns and are checked at once, while answers
 * of services come later, so those tests wait with `eventually`.
 */
import { expect, test, vi } from 'vitest';
import { eventually } from '../../testing/eventually';
import { logOf, startPlugin } from '../../testing/plugins';
import { PluginBus } from './broker';

// Vitest moves this call above the imports, so the engine gets the testing module's program
// address when it loads.
vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../../testing/plugin-engine'));

const join = (bus: PluginBus, id: string, code: string) => startPlugin(code, { bus, manifest: { id, name: id } });
const saidBy = (plugin: Parameters<typeof logOf>[0]): string[] =>
  logOf(plugin).filter((line) => !line.startsWith('INFO Started'));

// a1 hears both emits of a2 and then the app's. a2 hears itself once, since `off` comes before its
// second emit, whose missing data arrives as null.
test('a topic reaches all who listen, the sender too, in the order of their coming', async () => {
  const bus = new PluginBus();
  const listen = `const heard = quarl.bus.on('news', (data, about) => console.log(data, about));`;
  const first = await join(bus, 'a1', listen);
  const second = await join(
    bus,
    'a2',
    `${listen} quarl.bus.emit('news', { a: 1 }); heard.off(); quarl.bus.emit('news');`,
  );
  bus.emitTopic(undefined, 'news', 'app');
  bus.emitTopic(undefined, 'other', 'app');
  expect(saidBy(first)).toEqual([
    'INFO {"a":1} {"from":"a2","topic":"news"}',
    'INFO null {"from":"a2","topic":"news"}',
    'INFO app {"from":"app","topic":"news"}',
  ]);
  expect(saidBy(second)).toEqual(['INFO {"a":1} {"from":"a2","topic":"news"}']);
});

test('plugins that answer each other without end are stopped in it, and go on', async () => {
  const bus = new PluginBus();
  // The listener emits the topic that it hears, so one plugin is enough for the loop. The app's
  // emit is the first of 20 nested ones, and the 21st throws.
  const code = `let count = 0; quarl.bus.on('ping', () => { count++; quarl.bus.emit('ping'); }); quarl.bus.provide(quarl.plugin.id, () => count);`;
  const plugins = [await join(bus, 'a1', code), await join(bus, 'a2', 'quarl.bus.on("ping", () => {});')];
  bus.emitTopic(undefined, 'ping', null);
  expect(saidBy(plugins[0])[0]).toMatch(/^ERROR bus ping: Error: bus\.emit: "ping" is an answer to an answer/);
  expect(plugins.map(({ running }) => running)).toEqual([true, true]);
});

test('a service answers with its result or its failure', async () => {
  const bus = new PluginBus();
  await join(
    bus,
    'a1',
    `quarl.bus.provide('add', async (a, b) => a + b);
    quarl.bus.provide('add', async (a, b) => a + b + 1);
    quarl.bus.provide('fail', () => { throw new TypeError('no'); });`,
  );
  // "add" gives 1 + 2 + 1 = 4, since a1 replaced its own service. "constructor" checks that a name
  // which plain objects inherit isn't taken for a service.
  const caller = await join(
    bus,
    'a2',
    `console.log(quarl.bus.provide('add', () => 0), quarl.bus.services());
    const say = (name, ...args) => quarl.bus.call(name, ...args).then(console.log, (error) => console.log(error.message));
    say('add', 1, 2).then(() => say('fail')).then(() => say('constructor'));`,
  );
  await eventually(() => expect(saidBy(caller)).toHaveLength(5));
  expect(saidBy(caller)).toEqual([
    'ERROR The service "add" is already provided by a1',
    'INFO false ["add","fail"]',
    'INFO 4',
    'INFO no',
    'INFO No plugin provides the service "constructor"',
  ]);
});

test('who waits for a plugin that stops hears of it, and the name is free again', async () => {
  const bus = new PluginBus();
  const provider = await join(bus, 'a1', `quarl.bus.provide('slow', () => new Promise(() => {}));`);
  const caller = await join(bus, 'a2', `quarl.bus.call('slow').catch((error) => console.log(error.message));`);
  await eventually(() => expect(bus.serviceNames()).toEqual(['slow']));
  provider.stop();
  await eventually(() => expect(saidBy(caller)).toEqual(['INFO the service has gone']));
  expect(bus.serviceNames()).toEqual([]);
});

test('only the provider can answer a request', async () => {
  const bus = new PluginBus();
  await join(bus, 'a1', `quarl.bus.provide('ask', () => new Promise((done) => setTimeout(done, 20, 'right')));`);
  const caller = await join(bus, 'a2', `quarl.bus.call('ask').then((value) => console.log(value));`);
  const other = await join(bus, 'a3', '');
  // A new bus counts requests from 1, so 1 to 4 covers the waiting call.
  for (let request = 1; request < 5; request++) bus.reply(other, request, true, 'wrong');
  await eventually(() => expect(saidBy(caller)).toEqual(['INFO right']));
});
