/*
 * Runs short plugin programs, given as text, and checks what crosses the border between plugin and
 * app. Outward go named operations with plain arguments, where callbacks and promises travel as
 * numbers; back come dispatch() for a callback and settle() for a promise. Tests of that traffic
 * go through listen(), which puts recorders in place of chosen operations. Those of timers,
 * logging and tampering start a plugin directly and read its log, waiting with eventually() where
 * a timer has to fire first.
 */
import { expect, test, vi } from 'vitest';
import { eventually } from '../../testing/eventually';
import { logOf, startPlugin } from '../../testing/plugins';
import { pluginOperations } from '../operations/operations';
import type { Operation } from './runtime';

// Vitest lifts this call above the imports, so the replacement is in place before any module asks
// for the engine's address. The factory imports its module itself because it can run before this
// file's own imports are ready.
vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../../testing/plugin-engine'));

/** Runs the code and tells what reaches the app. Each operation answers with what `answers` has for it. */
async function listen(code: string, answers: Record<string, unknown> = {}) {
  // Returned as the live array, so operations that are sent after the start still turn up in it,
  // in the order of sending.
  const calls: [operation: string, args: object][] = [];
  // A copy, since pluginOperations is shared: setting recorders in the original would leak into
  // the tests that follow. Operations without an entry in `answers` keep their usual function and
  // leave no trace in `calls`.
  const operations = new Map(pluginOperations);
  for (const [name, answer] of Object.entries(answers)) {
    const note: Operation = (_plugin, args) => {
      calls.push([name, args]);
      return answer;
    };
    operations.set(name, note);
  }
  const plugin = await startPlugin(code, { operations });
  return { plugin, calls };
}

/** The code with the operation that it sends, and what that gets. */
const members: [code: string, operation: string, args: object][] = [
  ['device.kinds()', 'device.kinds', {}],
  ['device.bleScan({ service: 7 })', 'device.bleScan', { service: '7', timeout: 8000, $promise: 1 }],
  [
    'device.open({ kind: "serial" })',
    'device.open',
    { kind: 'serial', id: '', baud: 115200, host: '', port: 0, service: '', fn: 1 },
  ],
  ['ui.button({ label: "A", onClick() {} })', 'ui.button', { label: 'A', icon: '', tooltip: '', fn: 1 }],
  ['ui.button()', 'ui.button', { label: '', icon: '', tooltip: '', fn: null }],
  ['ui.pane()', 'ui.pane', { title: '', icon: 'extension' }],
  ['ui.menu({ label: "A", onSelect: 5 })', 'ui.menu', { label: 'A', icon: '', fn: null }],
  ['ui.prompt("T", null, 0)', 'ui.prompt', { title: 'T', text: '', value: '0', $promise: 1 }],
  ['map.points("a")', 'map.points', { layer: 'a', points: [] }],
  ['map.geojson("a", "{}")', 'map.geojson', { layer: 'a', data: {}, style: {} }],
  ['map.tiles("a", { layer: "b", url: "x" })', 'map.tiles', { layer: 'b', url: 'x' }],
  ['map.goTo("1", 2)', 'map.goto', { lat: 1, lon: 2, zoom: null }],
  ['map.pick()', 'map.pick', { prompt: '', $promise: 1 }],
  ['map.addGeoJSON(null, {})', 'map.addgeojson', { name: 'layer', data: {} }],
  ['items.update(5)', 'items.update', { id: '5', patch: {} }],
  ['cot.inject("<event/>")', 'cot.inject', { xml: '<event/>', via: '', relay: true }],
  ['cot.link({ connected: 1 })', 'cot.link', { name: '', connected: false, detail: '' }],
  [
    'net.fetch("u", { body: { a: 1 }, method: "post" })',
    'net.fetch',
    { url: 'u', method: 'post', headers: {}, body: '{"a":1}', json: true, timeout: 30000, binary: false, $promise: 1 },
  ],
  ['net.socket("u", { protocols: [1, "b"] })', 'net.socket', { url: 'u', protocols: ['1', 'b'], fn: 1 }],
  ['storage.set("k")', 'storage.set', { key: 'k', value: 'null' }],
  ['files.write(1, null)', 'files.write', { name: '1', text: 'null' }],
  ['files.open()', 'files.open', { $promise: 1 }],
  ['location.watch(() => {})', 'location.watch', { fn: 1 }],
  ['self()', 'self', {}],
];

// The table fixes how loose input is evened out before it is sent. In ui.prompt("T", null, 0),
// null becomes '' but 0 becomes '0'; in cot.link({ connected: 1 }), 1 doesn't count as true and
// false is sent.
test('the members of the plugin API send what the app expects', async () => {
  const code = members.map(([member]) => member);
  // A fresh plugin for each row lets the table expect 1 as the number of a callback or promise,
  // whatever the rows before have used.
  for (const [index, [, operation, args]] of members.entries()) {
    const { calls } = await listen(`quarl.${code[index]};`, { [operation]: 1 });
    // The code stands on both sides so that a failure shows which row it was. The outer list also
    // demands exactly one recorded call.
    expect([code[index], calls]).toEqual([code[index], [[operation, args]]]);
  }
});

test('a pane is built in a chain, and its callbacks reach the plugin', async () => {
  const { plugin, calls } = await listen(
    `const pane = quarl.ui.pane({ title: 'P' });
    pane.heading('H').button('b', { label: 'Go', onClick: (value) => console.log('clicked', value) }).enable('b', 0).show();`,
    { 'ui.pane': 9, 'pane.add': null, 'pane.flag': null, 'pane.show': null },
  );
  // The first call, ui.pane, is cut off; its answer 9 comes back as `pane` in all that follow. The
  // function in the options is sent as { $fn: 1 }, and enable('b', 0) sends on: true, so 0 isn't
  // read as false.
  expect(calls.slice(1)).toEqual([
    ['pane.add', { pane: 9, kind: 'heading', id: '', options: { text: 'H' } }],
    ['pane.add', { pane: 9, kind: 'button', id: 'b', options: { label: 'Go', onClick: { $fn: 1 } } }],
    ['pane.flag', { pane: 9, id: 'b', flag: 'enabled', on: true }],
    ['pane.show', { pane: 9 }],
  ]);
  // 1 is the number that onClick got above, and the list holds its arguments, so `value` is 5.
  plugin.dispatch(1, [5]);
  expect(logOf(plugin).at(-1)).toBe('INFO clicked 5');
});

test('a response tells whether it is good, and reads its JSON', async () => {
  const { plugin } = await listen(
    'quarl.net.fetch("u").then((answer) => console.log(answer.ok, answer.json().a, Object.isFrozen(answer)));',
    { 'net.fetch': null },
  );
  // Settles promise 1 as a success; the null from the operation itself doesn't resolve it. Status
  // 204 makes `ok` true, and json() parses the text. The log is read without waiting, so settle()
  // has to run the plugin's then() before it returns.
  plugin.settle(1, true, { status: 204, text: '{"a": 5}' });
  expect(logOf(plugin).at(-1)).toBe('INFO true 5 true');
});

test('sockets and devices tell all who listen', async () => {
  const { plugin } = await listen(
    `quarl.net.socket('u')
      .on('message', (text) => console.log('1', text)).on('message', (text) => console.log('2', text))
      .on('constructor', () => {}).on('close', 5).on('error', async () => { throw 'lost'; });`,
    { 'net.socket': 3 },
  );
  // One callback, number 1, serves the whole socket and gets pairs of event name and data.
  // Ordinary objects inherit something called 'constructor', so that name shows whether listeners
  // are kept apart from inherited properties.
  for (const event of [
    ['message', 'a'],
    ['close', null],
    ['constructor', null],
    ['error', 'x'],
  ])
    plugin.dispatch(1, event);
  // Both message listeners run in the order they were added, the 5 given for 'close' adds no line,
  // and the rejection of the async listener ends up in the log.
  expect(logOf(plugin).slice(1)).toEqual(['INFO 1 a', 'INFO 2 a', 'ERROR lost']);
});

test('timers run with their arguments, again and again, until they are cleared', async () => {
  // The text given to setTimeout fails as a line in the log and doesn't keep the code after it
  // from running. clearTimeout(0) names no timer that was set here and must do no harm.
  const plugin = await startPlugin(`
    setTimeout((...args) => console.log('once', ...args), 0, 1, 2);
    setTimeout('no function');
    clearTimeout(setTimeout(() => console.log('never')));
    clearTimeout(0);
    let count = 0;
    const timer = setInterval(() => { count++; if (count === 3) { clearInterval(timer); console.log('third'); } });`);
  // The interval was set last and needs three rounds, which gives the earlier timers time to fire.
  // Without this wait, the check that 'never' is missing would prove little.
  await eventually(() => expect(logOf(plugin)).toContain('INFO third'));
  const lines = logOf(plugin).join('\n');
  expect(lines).toContain('INFO once 1 2');
  expect(lines).toContain('ERROR setTimeout: TypeError: not a function');
  expect(lines).not.toContain('never');
});

test('a plugin that replaces what is built in still gets its calls through', async () => {
  // The built-ins are broken only once the plugin's own code runs, so whatever carries timers and
  // log lines has to hold references taken earlier. Logging { value } as JSON shows this for
  // stringify, which by then throws.
  const plugin = await startPlugin(`
    JSON.stringify = JSON.parse = Promise.prototype.then = Array.prototype[Symbol.iterator] = () => { throw 'broken'; };
    Array.isArray = () => false;
    Promise = Map = Reflect = Object = undefined;
    Array.prototype.push = Array.prototype.map = undefined;
    setTimeout((value) => console.log('here', { value }), 0, 1);`);
  await eventually(() => expect(logOf(plugin)).toContain('INFO here {"value":1}'));
});

test('the entry points of the app can be neither seen nor replaced', async () => {
  // Modules are strict code, where writing to a read-only property or deleting a fixed one throws;
  // in sloppy code both would fail silently and log 'changed'. The first line counts enumerable
  // names only.
  const plugin = await startPlugin(`
    console.log(Object.keys(globalThis).filter((name) => name.startsWith('__')).length);
    for (const change of [() => { __quarlDispatch = 1; }, () => { delete globalThis.__quarlSettle; }, () => { quarl.ui.notify = 1; }]) {
      try { change(); console.log('changed'); } catch { console.log('refused'); }
    }`);
  expect(logOf(plugin).slice(0, 4)).toEqual(['INFO 0', 'INFO refused', 'INFO refused', 'INFO refused']);
});

test('whatever is logged becomes a line', async () => {
  // An object that contains itself has no JSON form, so its line falls back to what String()
  // gives, [object Object].
  const plugin = await startPlugin(`
    const circle = {}; circle.circle = circle;
    console.log('a', 1, { b: [2] }, undefined, null, circle);
    console.warn(new TypeError('no'));`);
  expect(logOf(plugin)[0]).toBe('INFO a 1 {"b":[2]} undefined null [object Object]');
  // Only the beginning is compared, because the lines after the message vary.
  expect(logOf(plugin)[1]).toMatch(/^WARN TypeError: no\n/);
});
