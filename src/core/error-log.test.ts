import { expect, test, vi } from 'vitest';
import {
  errorCount,
  formatErrorReport,
  getErrorLog,
  installGlobalErrorHooks,
  recordError,
  setErrorListener,
} from './error-log';
import { services } from './services';

test('a repeated failure is counted, and the listener hears of it once', () => {
  const listener = vi.fn();
  setErrorListener(listener);
  for (let time = 0; time < 1000; time++) recordError('no space', 'save', time % 2 ? 'error' : 'warn');
  recordError('no space', 'download-job');
  expect(getErrorLog()).toMatchObject([
    { seq: 1, where: 'save', kind: 'warn', count: 1000 },
    { seq: 2, where: 'download-job', count: 1 },
  ]);
  expect(errorCount()).toBe(1001);
  expect(listener).toHaveBeenCalledTimes(2);
});

test('a listener that fails or records a failure of its own does no harm', () => {
  setErrorListener((entry) => {
    recordError(`after ${entry.message}`);
    throw new Error('listener');
  });
  recordError('first');
  recordError('second');
  expect(getErrorLog().map((entry) => entry.message)).toEqual(['first', 'after first', 'second', 'after second']);
});

test('the report tells age, kind, place, count and stack, and how many entries fell off', () => {
  vi.useFakeTimers({ now: 10_000 });
  expect(formatErrorReport()).toBe('No errors recorded this session.');
  for (let number = 1; number <= 50; number++) recordError(`failure ${number}`);
  const error = Object.assign(new RangeError('too far'), {
    stack: 'RangeError: too far\n  at go (https://app.example/assets/map/index.js:10:5)\nthree\nfour\nfive',
  });
  recordError(error, 'flight', 'warn');
  recordError(error, 'flight', 'warn');
  const lines = formatErrorReport({ now: 14_600 }).split('\n');
  expect(lines[0]).toBe('(1 older entry dropped)');
  expect(lines[1]).toBe('-5s error: failure 2');
  expect(lines.slice(-2)).toEqual([
    '-5s warn [flight] ×2: RangeError: too far',
    '    RangeError: too far | at go (index.js:10:5) | three | four',
  ]);
  expect(errorCount()).toBe(52);
});

const circular: { self?: object } = {};
circular.self = circular;

test.each([
  [null, 'null'],
  [undefined, 'undefined'],
  [{ code: 7 }, '{"code":7}'],
  [circular, '[object Object]'],
  [() => {}, '[object Function]'],
  ['x'.repeat(400), 'x'.repeat(300)],
])('any value can be recorded: %o', (value, message) => {
  expect(recordError(value).message).toBe(message);
});

test.each([
  [
    'https://tiles.example/4/5.png?style=topo&apiKey=SECRET&v=2',
    'https://tiles.example/4/5.png?style=topo&apiKey=***&v=2',
  ],
  ['https://tiles.example/t?subscription-key=SECRET', 'https://tiles.example/t?subscription-key=***'],
  [
    '(https://tiles.example/t?access_token=SECRET) "https://b.example/?session=SECRET"',
    '(https://tiles.example/t?access_token=***) "https://b.example/?session=***"',
  ],
  ['wss://rescue:SECRET@bridge.example:8443/in', 'wss://***@bridge.example:8443/in'],
  ['https://tiles.example/t?tk=SECRET&sig=SECRET&design=3', 'https://tiles.example/t?tk=***&sig=***&design=3'],
  ['https://app.example/?quarl_auth=SECRET#map', 'https://app.example/?quarl_auth=***#map'],
  ['401 for Authorization: Bearer SECRET.e30.x-y_z=', '401 for Authorization: Bearer ***'],
  [
    'https://tiles.example/SECRET0123456789abcdef/World_Topographic_Map/4/5.png',
    'https://tiles.example/***/World_Topographic_Map/4/5.png',
  ],
])('keys and passwords of addresses are masked: %s', (text, masked) => {
  const entry = recordError({ toJSON: () => text, stack: `at ${text}` }, text);
  expect(entry.where).toBe(masked);
  expect(JSON.stringify(entry)).not.toContain('SECRET');
  expect(recordError(new Error('x'.repeat(240) + text)).message).not.toContain('SECRET');
});

/** Events as a browser sends them; the real ones can't be made in Node. */
function watchPage() {
  const listeners = new Map<string, (event: object) => void>();
  const page = { addEventListener: (type: string, listener: (event: object) => void) => listeners.set(type, listener) };
  const isInstalled = installGlobalErrorHooks(page as unknown as EventTarget);
  expect(installGlobalErrorHooks(page as unknown as EventTarget)).toBe(false);
  return { isInstalled, send: (type: string, event: object) => listeners.get(type)?.(event) };
}

test('uncaught errors, unhandled rejections and failed loads are recorded', () => {
  const { isInstalled, send } = watchPage();
  expect(isInstalled).toBe(true);
  send('error', { error: new Error('boom'), filename: 'https://app.example/assets/index.js', lineno: 12, target: {} });
  send('unhandledrejection', { reason: 'refused' });
  send('error', { target: { tagName: 'IMG', src: 'https://tiles.example/1.png' } });
  expect(getErrorLog()).toMatchObject([
    { kind: 'uncaught', message: 'Error: boom', where: 'index.js:12' },
    { kind: 'unhandled-rejection', message: 'refused', where: '' },
    { kind: 'load', message: 'failed to load https://tiles.example/1.png', where: 'resource' },
  ]);
});

test('blocked analytics and browser notices are no failures', () => {
  services.analyticsHosts = ['stats.example'];
  const { send } = watchPage();
  send('error', { target: { tagName: 'SCRIPT', src: 'https://eu.stats.example/tag.js' } });
  send('error', { target: { tagName: 'SCRIPT', src: 'https://other.example/Beacon.min.js' } });
  send('error', { target: {}, message: 'Script error.' });
  send('error', { target: {}, message: 'ResizeObserver loop limit exceeded', filename: 'a.js' });
  expect(getErrorLog()).toEqual([]);
});
