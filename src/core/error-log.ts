/**
 * The failures of this page, kept in memory for the diagnostics text, the feedback form and the error reports. Repeats
 * of one failure are counted. The log is shown and sent, so secrets in addresses are masked before anything is stored.
 */
import { moduleState } from './module-state';
import { parseUrl } from './older-browsers';
import { services } from './services';

export type ErrorEntry = {
  seq: number;
  at: number;
  lastAt: number;
  kind: string;
  message: string;
  where: string;
  stack: string;
  count: number;
};

const maxEntries = 50;
const maxMessage = 300;
const maxStack = 500;

const state = moduleState(() => ({
  entries: [] as ErrorEntry[],
  dropped: 0,
  lastSeq: 0,
  listener: undefined as ((entry: ErrorEntry) => void) | undefined,
  isTellingListener: false,
  hasGlobalHooks: false,
}));

/** Hides provider keys, tokens and `user:password` parts of addresses, and what a request authorises itself with. */
const maskSecrets = (text: string): string =>
  text
    .replace(/:\/\/[^\s/?#"]*@/g, '://***@')
    .replace(/([?&#;](?:[\w-]*(?:key|token|session|secret|password|signature|auth)|tk|sig)=)[^&#\s"'<>)]+/gi, '$1***')
    .replace(/\b(bearer\s+)[\w.~+/=-]+/gi, '$1***')
    .replace(/:\/\/[^\s?#"'<>)]+/g, maskKeysInPath);

/** A long part of a path that mixes letters and digits, without the ending of a file, is a key. */
const maskKeysInPath = (address: string): string =>
  address.replace(/\/(?=[^/]*\d)(?=[^/]*[a-z])[\w-]{20,}(?=\/|$)/gi, '/***');

function describeError(error: unknown): string {
  if (error === undefined || error === null || typeof error === 'string') return String(error);
  if (error instanceof Error) return `${error.name}: ${error.message}`;
  try {
    return JSON.stringify(error) ?? Object.prototype.toString.call(error);
  } catch {
    return Object.prototype.toString.call(error); // it refers to itself, for example
  }
}

/** A frame keeps its file name, line and column; origin and folders go. */
function compactStack(stack: unknown): string {
  if (typeof stack !== 'string') return '';
  const frames = maskSecrets(stack).split('\n', 4);
  return frames
    .map((frame) => frame.trim().replace(/[a-z][a-z0-9+.-]{0,20}:\/\/[^\s)]*\/([^\s)/]+)/gi, '$1'))
    .join(' | ')
    .slice(0, maxStack);
}

/** Records a failure and returns its entry; `where` is a short tag such as `download-job`. It never throws. */
export function recordError(error: unknown, where = '', kind = 'error'): ErrorEntry {
  const now = Date.now();
  const message = maskSecrets(describeError(error)).slice(0, maxMessage);
  const place = maskSecrets(where);
  const known = state.entries.find((entry) => entry.message === message && entry.where === place);
  if (known) {
    known.count++;
    known.lastAt = now;
    return known;
  }
  const stack = compactStack((error as Partial<Error> | null | undefined)?.stack);
  const entry = { seq: ++state.lastSeq, at: now, lastAt: now, kind, message, where: place, stack, count: 1 };
  state.entries.push(entry);
  if (state.entries.length > maxEntries) {
    state.entries.shift();
    state.dropped++;
  }
  tellListener(entry);
  return entry;
}

/** Runs what others can do without: a failure goes into the log and no further. */
export async function attempt(where: string, run: () => unknown, kind?: string): Promise<void> {
  try {
    await run();
  } catch (error) {
    recordError(error, where, kind);
  }
}

function tellListener(entry: ErrorEntry): void {
  if (state.isTellingListener) return; // a listener that records a failure of its own would go round for ever
  state.isTellingListener = true;
  try {
    state.listener?.(entry);
  } catch {
    // The failure is in the log already.
  }
  state.isTellingListener = false;
}

/** The one listener is told of each new entry, not of repeats. */
export function setErrorListener(listener?: (entry: ErrorEntry) => void): void {
  state.listener = typeof listener === 'function' ? listener : undefined;
}

export const getErrorLog = (): ErrorEntry[] => state.entries.map((entry) => ({ ...entry }));

export const errorCount = (): number => state.entries.reduce((sum, entry) => sum + entry.count, state.dropped);

export function formatErrorReport({ now = Date.now() } = {}): string {
  if (state.entries.length === 0) return 'No errors recorded this session.';
  const lines = state.entries.map((entry) => {
    const age = Math.max(0, Math.round((now - entry.at) / 1000));
    const place = entry.where && ` [${entry.where}]`;
    const times = entry.count > 1 ? ` ×${entry.count}` : '';
    const stack = entry.stack && `\n    ${entry.stack}`;
    return `-${age}s ${entry.kind}${place}${times}: ${entry.message}${stack}`;
  });
  if (state.dropped) lines.unshift(`(${state.dropped} older entr${state.dropped === 1 ? 'y' : 'ies'} dropped)`);
  return lines.join('\n');
}

/** Records what nobody caught. True when the hooks were installed now. */
export function installGlobalErrorHooks(target: EventTarget | undefined = globalThis.window): boolean {
  if (state.hasGlobalHooks || typeof target?.addEventListener !== 'function') return false;
  state.hasGlobalHooks = true;
  // Failed loads of images, scripts and styles don't bubble; the capture phase sees them.
  target.addEventListener('error', ignoreFailure(recordErrorEvent), true);
  target.addEventListener(
    'unhandledrejection',
    ignoreFailure((event) => recordError((event as PromiseRejectionEvent).reason, '', 'unhandled-rejection')),
  );
  return true;
}

/** A failure inside an error hook would call the hook again. */
function ignoreFailure(listener: (event: Event) => void): (event: Event) => void {
  return (event) => {
    try {
      listener(event);
    } catch {
      // See above.
    }
  };
}

/** Notices of the browser, not failures: a delayed layout, and an error of another origin with all details removed. */
const isNoise = (message: string, event: ErrorEvent): boolean =>
  /^ResizeObserver loop (completed with undelivered notifications|limit exceeded)/.test(message) ||
  (!event.error && !event.filename && /^Script error\.?$/.test(message));

function recordErrorEvent(event: Event): void {
  const { error, message, filename, lineno } = event as ErrorEvent;
  const element = event.target as Partial<HTMLImageElement & HTMLLinkElement> | null;
  if (!error && element && 'tagName' in element) {
    const address = element.currentSrc || element.src || element.href;
    if (typeof address !== 'string' || !address || isAnalyticsBeacon(address)) return;
    recordError(`failed to load ${address.slice(0, 200)}`, 'resource', 'load');
    return;
  }
  if (isNoise(message || error?.message || '', event as ErrorEvent)) return;
  const where = filename ? `${filename.split('/').pop()}:${lineno || 0}` : '';
  recordError(error || message || 'unknown error', where, 'uncaught');
}

/** Blockers in the browser stop analytics scripts; that is no failure of the app. */
function isAnalyticsBeacon(address: string): boolean {
  const url = parseUrl(address, 'https://page.invalid');
  if (!url) return false;
  const { hostname, pathname } = url;
  return (
    pathname.toLowerCase().endsWith(services.analyticsBeacon.toLowerCase()) ||
    services.analyticsHosts.some((host) => hostname === host || hostname.endsWith(`.${host}`))
  );
}
