/*
 * Takes plugins through their whole life: loading the main module and its imports, activate(),
 * later calls from timers, events and answers, and the end by stop(), by an error or by a limit. A
 * failed start makes start() resolve to false and leaves the reason in `error`, so most failures
 * are checked there and in the log. The tests of limits replace the clock through setPace(), which
 * must happen before the plugin starts. Others swap single operations to stop the plugin from
 * inside, to listen to events or to hold back an answer.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { eventually } from '../../testing/eventually';
import { logOf, makePlugin, startPlugin } from '../../testing/plugins';
import { pluginOperations } from '../operations/operations';
import type { PluginMapView } from './host-services';
import type { Operation, PluginArguments, PluginRuntime } from './runtime';

// Needed here too, as a mock holds only for the test file that declares it.
vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../../testing/plugin-engine'));

/** The clock stands still, or goes on a second each time that the engine asks: no test waits for it. */
const setPace = (ms: number): void => {
  // Each call of setPace() begins a new count. At a pace of 1000 the clock reads 1001, 2001, 3001
  // and so on, so 5 seconds are over after a handful of readings; at 0 it reads 1 forever and no
  // time limit can run out.
  let time = 1;
  vi.spyOn(performance, 'now').mockImplementation(() => {
    time += ms;
    return time;
  });
};

describe('a plugin that never returns is stopped', () => {
  beforeEach(() => setPace(1000));

  const loading = 'Stopped: loading took more than 5 seconds.';
  // Each row hides from a simple check in its own way. The stop must not be caught by catch or
  // finally; the pattern backtracks through about 2 to the power of 60 attempts inside a single
  // call; each promise job is short, so the limit has to span the whole queue; and the getter
  // loops only when somebody reads the message of the error.
  test.each([
    ['a loop', 'for (;;);'],
    ['a loop that catches its end', 'for (;;) try { for (;;); } catch {} finally { for (;;); }'],
    ['a hopeless pattern', `/(a+)+$/.test('${'a'.repeat(60)}b');`],
    ['promises without end', 'const next = () => Promise.resolve().then(next); next();'],
    ['an error that never tells what it is', 'throw { get message() { for (;;); } };'],
    ['a loop in an imported file', 'import "./loop.js";'],
  ])('while it loads: %s', async (_, code) => {
    const plugin = makePlugin(code, { files: { 'loop.js': 'for (;;);' } });
    expect(await plugin.start()).toBe(false);
    expect(plugin).toMatchObject({ running: false, error: loading });
    // The whole log is compared: the reason appears once, and no line says that the plugin
    // started.
    expect(logOf(plugin)).toEqual([`ERROR ${loading}`]);
  });

  test('in activate()', async () => {
    const plugin = makePlugin('export function activate() { for (;;); }');
    expect(await plugin.start()).toBe(false);
    // Loading went well here, so the text must name activate() instead.
    expect(plugin.error).toBe('Stopped: activate() ran for more than 5 seconds.');
  });

  test('in a later call', async () => {
    const plugin = await startPlugin('setTimeout(() => { for (;;); });');
    await eventually(() => expect(plugin.running).toBe(false));
    expect(plugin.error).toMatch(/^Stopped: a call ran for more than 5 seconds without letting the app draw\./);
    // The start had succeeded, so its line stays, and the log repeats the same reason that `error`
    // holds.
    expect(logOf(plugin)).toEqual(['INFO Started Test 1.0', `ERROR ${plugin.error}`]);
  });

  test('in deactivate(), and nothing is said of it', async () => {
    const plugin = await startPlugin('export function deactivate() { for (;;); }');
    // stop() isn't awaited: when it returns, the endless deactivate() has been cut off and `error`
    // is still empty.
    plugin.stop();
    expect(plugin).toMatchObject({ running: false, error: '' });
  });
});

describe('a plugin that takes too much ends by itself', () => {
  // With the clock at rest the time limit can't be what ends these plugins; it has to be memory or
  // stack.
  beforeEach(() => setPace(0));

  const crash = /^Stopped: the plugin engine failed \(/;
  // Two kinds of end are told apart. Some rows run into an error that the engine reports like any
  // other, so the plugin merely fails to load; the nested ones bring down the engine itself, which
  // the `crash` pattern matches.
  test.each([
    ['bytes', 'const all = []; for (;;) all.push(new Uint8Array(4e6).fill(1));', /out of memory/],
    ['texts', 'let text = "abc"; const all = []; for (;;) { text += text; all.push(text); }', /did not load: /],
    ['its stack', 'const dig = () => dig() + 1; dig();', /did not load: \w+: .*stack/],
    ['nested JSON', 'JSON.parse("[".repeat(1e6));', crash],
    ['nested source', '(0, eval)("(".repeat(1e6));', crash],
  ])('%s', async (_, code, error) => {
    // A second plugin runs alongside, to show that the failure of one engine leaves the others
    // working.
    const other = await startPlugin('setInterval(() => console.log("here"), 10)');
    const plugin = makePlugin(code);
    expect(await plugin.start()).toBe(false);
    expect(plugin.running).toBe(false);
    expect(plugin.error).toMatch(error);
    // Counted after the failure, so the lines awaited below can only come from a plugin that is
    // still alive.
    const lines = other.log.length;
    await eventually(() => expect(other.log.length).toBeGreaterThan(lines));
  });
});

test('a plugin that asks without end for what is known at once leaves the page its turns', async () => {
  // Each await is answered at once, so the loop could go from one promise job to the next and
  // starve everything else. 'INFO true' needs both: the loop has made progress, and the interval
  // got its turn.
  const code = 'let count = 0; setTimeout(async () => { for (;;) { await quarl.map.elevation([]); count++; } });';
  const plugin = await startPlugin(`${code} setInterval(() => console.log(count > 0), 50);`);
  await eventually(() => expect(logOf(plugin)).toContain('INFO true'));
});

test('a plugin can be started and stopped again and again', async () => {
  const plugin = makePlugin(`
    let count = 0;
    export const activate = async (api) => { api.bus; setInterval(() => count++, 10); await null; };
    export const deactivate = () => { throw new Error('no'); };`);
  for (let round = 0; round < 100; round++) {
    // Comparing the pair makes a failed round show the error text, not just false.
    expect([await plugin.start(), plugin.error]).toEqual([true, '']);
    plugin.stop();
    expect(plugin.running).toBe(false);
  }
  // 100 rounds with two lines each: the start, and the error thrown by deactivate(). That error
  // doesn't keep stop() from finishing, and a new start doesn't empty the log.
  expect(plugin.log).toHaveLength(200);
});

describe('the main module', () => {
  test('imports files of its own plugin, and nothing else', async () => {
    const files = { 'src/a.js': 'import "./../b.js"; export const a = 1;', 'b.js': 'console.log("b")' };
    // Gives the first line of the error, without the stack that may follow, or '' if the plugin
    // loaded.
    const load = async (request: string) => {
      const plugin = makePlugin(`import '${request}';`, { files });
      await plugin.start();
      return plugin.error.split('\n')[0];
    };
    // The import within src/a.js is resolved from the folder of that file, so "./../b.js" leads to
    // b.js at the top, not out of the plugin.
    expect(await load('./src/a.js')).toBe('');
    expect(await load('src/a.js')).toBe(
      'The plugin did not load: Error: Plugins can import only their own files, with a path starting ./ or ../ (not "src/a.js")',
    );
    expect(await load('../b.js')).toBe(`The plugin did not load: Error: "../b.js" is outside the plugin's folder`);
    expect(await load('./c.js')).toBe('The plugin did not load: Error: Cannot find module "/c.js"');
  });

  test('can lie in a folder, and be missing', async () => {
    const files = { 'src/start.js': 'import "../main.js";' };
    // The manifest holds a single backslash, src\start.js, and still finds the file src/start.js.
    // That one imports ../main.js, where the code passed as first argument lies.
    const plugin = await startPlugin('console.log("main")', { manifest: { main: 'src\\start.js' }, files });
    expect(logOf(plugin)[0]).toBe('INFO main');
    const missing = makePlugin('', { manifest: { main: 'x.js' } });
    expect(await missing.start()).toBe(false);
    expect(missing.error).toBe('The plugin did not load: the main file x.js is missing');
  });

  test('can wait before it is done, with its callbacks running', async () => {
    // `end` is the callback of a timer that the top-level await depends on, so timers must already
    // run while the module is loading; otherwise it would never be done.
    const code = (end: string) => `
      await new Promise((done, fail) => setTimeout(${end}));
      export function activate(api) { console.log(api === quarl); }`;
    // The order matters: activate() is called once the module is done, and the start is logged
    // after that.
    expect(logOf(await startPlugin(code('done')))).toEqual(['INFO true', 'INFO Started Test 1.0']);
    const failing = makePlugin(code('() => fail("no")'));
    expect(await failing.start()).toBe(false);
    expect(failing.error).toBe('The plugin did not load: no');
    // This await never ends. `running` is true while the module still waits, and stop() has to
    // settle the pending start() with false, or its caller would hang.
    const stopped = makePlugin(code('() => {}'));
    const start = stopped.start();
    await eventually(() => expect(stopped.running).toBe(true));
    stopped.stop();
    expect(await start).toBe(false);
  });
});

test('activate() may fail at once, and fail later without ending the plugin', async () => {
  const now = makePlugin('export const activate = async () => { throw new TypeError("no"); };');
  expect(await now.start()).toBe(false);
  expect(now.error).toMatch(/^activate\(\) failed: TypeError: no\n/);
  // Here the failure comes a timer later, when start() has already succeeded. It can only be
  // logged, and the plugin goes on running.
  const later = await startPlugin(`export async function activate() {
    await new Promise((done) => setTimeout(done));
    throw 'late';
  }`);
  await eventually(() => expect(logOf(later)).toContain('ERROR activate(): late'));
  expect(later.running).toBe(true);
});

test('a plugin that is stopped while it loads never runs', async () => {
  const plugin = makePlugin('console.log("ran")');
  const start = plugin.start();
  // Called before start() has got as far as running any code, so not even a line is logged.
  plugin.stop();
  expect(await start).toBe(false);
  expect(plugin.log).toEqual([]);
  // Two starts at the same time share one run: both get true, yet 'ran' is logged once.
  expect(await Promise.all([plugin.start(), plugin.start()])).toEqual([true, true]);
  expect(logOf(plugin)).toEqual(['INFO ran', 'INFO Started Test 1.0']);
});

test('a plugin may stop itself within a call, which ends before the plugin does', async () => {
  const onState = vi.fn();
  // ui.notify stops the plugin in the middle of the timer's callback. The callback still runs on:
  // its second notify() throws, and the message is kept in globalThis.last and thrown again so
  // that the log shows it.
  const plugin = await startPlugin(
    `setTimeout(() => {
      quarl.ui.notify('stop');
      try { quarl.plugin.id; quarl.ui.notify('again'); } catch (error) { globalThis.last = error.message; }
      throw new Error(globalThis.last);
    });
    export const deactivate = () => console.log('bye');`,
    { operations: new Map([...pluginOperations, ['ui.notify', (self) => self.stop()]]) },
  );
  // Set after the start, so what it hears comes from the stop.
  plugin.onState = onState;
  await eventually(() => expect(plugin.running).toBe(false));
  // deactivate() has its say first, then the error of the interrupted callback is logged.
  expect(logOf(plugin).slice(1)).toEqual([
    'INFO bye',
    expect.stringMatching(/^ERROR setTimeout: Error: the plugin has stopped\n/),
  ]);
  expect(onState).toHaveBeenCalled();
  expect(await plugin.start()).toBe(true);
});

test('operations are looked up by name, and get a record whatever the plugin sends', async () => {
  const echo = vi.fn((_plugin, args) => args);
  // The plugin's own JSON.stringify would turn every message into '7'. The echo still returns a
  // record with id 5, so the replacement isn't used for sending. map.metric is left out of the
  // operations below and fails by name.
  const plugin = await startPlugin(
    `JSON.stringify = () => '7';
    const say = (run) => { try { console.log(String(run())); } catch (error) { console.log(error.message); } };
    say(() => quarl.items.get(5).id);
    say(() => quarl.map.metric());`,
    {
      operations: new Map([
        ['log', pluginOperations.get('log') as Operation],
        ['plugin.info', () => ({})],
        ['items.get', echo],
      ]),
    },
  );
  expect(logOf(plugin).slice(0, 2)).toEqual(['INFO 5', 'INFO map.metric is not part of plugin API level 5']);
});

test('the log keeps the last 300 lines, and tells the app of what isn’t well', async () => {
  const log = vi.fn();
  const plugin = await startPlugin('', { host: { log } });
  // With the line from the start these make 301, so that oldest line drops out and '0' becomes the
  // first.
  for (let line = 0; line < 300; line++) plugin.addLog('info', String(line));
  expect(logOf(plugin)[0]).toBe('INFO 0');
  plugin.addLog('warn', 'x'.repeat(1e6));
  expect(plugin.log).toHaveLength(300);
  // Only the warning reached the app, not the info lines, and its million characters were cut to
  // 10,000.
  expect(log.mock.calls).toEqual([[`Plugin Test: ${'x'.repeat(10_000)}`]]);
});

test('a plugin hears of what it listens to, while it is allowed', async () => {
  const listen: [string, (self: PluginRuntime, args: PluginArguments) => unknown] = [
    'map.on',
    (self, { event, fn }) => self.listen(event as 'click', Number(fn)),
  ];
  // `second` is set by the time the first moveend callback runs. Taking it off in the middle of a
  // delivery must keep it from being called in that same delivery.
  const plugin = await startPlugin(
    `for (const event of ['click', 'position', 'click']) quarl.map.on(event, (data) => console.log(event, data));
    const first = quarl.map.on('moveend', () => second.off());
    const second = quarl.map.on('moveend', () => console.log('never'));`,
    { operations: new Map([...pluginOperations, listen, ['map.off', (self, { id }) => self.unlisten(Number(id))]]) },
  );
  expect(['click', 'position', 'cot'].map((event) => plugin.countListeners(event as 'click'))).toEqual([2, 1, 0]);
  plugin.deliver('click', { lat: 1, lon: 2 });
  // The listener was accepted and counted above, but the event isn't passed on: the permission
  // matters at delivery.
  plugin.deliver('position', { lat: 1, lon: 2, source: 'device' }); // needs a permission
  plugin.deliver('moveend', {} as PluginMapView);
  expect(logOf(plugin).slice(1)).toEqual(Array(2).fill('INFO click {"lat":1,"lon":2}'));
  expect(plugin.countListeners('moveend')).toBe(1);
  plugin.stop();
  // Stopping drops the listeners that the plugin never took off itself.
  expect(plugin.countListeners('click')).toBe(0);
});

test('what takes time is answered later, and not at all after the end', async () => {
  // Filled in by map.pick below, so that the test can decide when the answer comes and watch the
  // signal that the operation was given.
  let finish = (_value: unknown): void => {};
  let signal: AbortSignal | undefined;
  const operations = new Map<string, Operation>([
    ...pluginOperations,
    ['ui.confirm', (self, args) => self.answer(args, async () => 'at once')],
    ['ui.prompt', (self, args) => self.answer(args, async () => Promise.reject(new Error('no')))],
    [
      'map.pick',
      (self, args) =>
        self.answer(args, (ended) => {
          signal = ended;
          return new Promise((resolve) => {
            finish = resolve;
          });
        }),
    ],
  ]);
  const code = `
    quarl.ui.confirm().then((value) => console.log(value));
    quarl.ui.prompt().catch((error) => console.log(error.message));
    quarl.map.pick().then(console.log);
    console.log('first');`;
  const plugin = await startPlugin(code, { operations });
  // Four lines: 'first', the two quick answers and the start. Their order after 'first' isn't
  // fixed, hence arrayContaining, and pick() is still open.
  await eventually(() => expect(logOf(plugin)).toHaveLength(4));
  expect(logOf(plugin)[0]).toBe('INFO first');
  expect(logOf(plugin)).toEqual(expect.arrayContaining(['INFO at once', 'INFO no']));
  plugin.stop();
  // The operation learns through its signal that nobody waits for the answer any longer.
  expect(signal?.aborted).toBe(true);
  // Resolves the promise only now, after its plugin has ended.
  finish('late');
  await plugin.start();
  expect(plugin.log.join()).not.toContain('late');
});
