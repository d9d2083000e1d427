/**
 * Some code freezes the page, and nothing stops it. A plugin with such code would start with each load of the page, and
 * the user would never get back to the map. So a plugin is marked while it starts: one that still has the mark of a page
 * that has gone, or doesn't answer, was running when that page froze. Later, a worker notes what runs for too long.
 */
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { makeRandomId } from '../../core/random-id';
import { partingStore } from '../../core/storage/key-value-store';
import { takeNotes } from './call-notes';

const prefix = 'quarlith_plugin_start.';
/** After that long, in milliseconds, a frozen page isn't the fault of the start. */
const trial = 30_000;

/** A page that is only busy answers within that time, in milliseconds. */
const patience = 10_000;

const pageLock = (page: string): string => `quarlith-plugins.${page}`;

const channel = new BroadcastChannel('quarlith-plugins');
const answerOf = (page: string): string => `${page} is here`;

const state = moduleState(() => ({
  /** Undefined until this page starts a plugin. */
  page: undefined as string | undefined,
  marked: new Map<string, ReturnType<typeof setTimeout>>(),
  watcher: undefined as Worker | undefined,
  /** The plugins whose code runs now: one can call another. */
  running: [] as string[],
}));

/** Held as long as the page lives, so that others tell it from one that has gone. */
function holdPageLock(): string {
  const page = makeRandomId();
  void navigator.locks?.request(pageLock(page), () => new Promise(() => {}));
  channel.addEventListener('message', ({ data }) => data === page && channel.postMessage(answerOf(page)));
  document.addEventListener('visibilitychange', () => {
    // A hidden page can be ended at any time.
    if (document.hidden) for (const id of [...state.marked.keys()]) unmarkStart(id);
  });
  return page;
}

const startWatcher = (name: string): Worker =>
  new Worker(new URL('./call-watcher.ts', import.meta.url), { type: 'module', name });

/** To be told before the plugin's code runs, and when it has ended. */
export function noteCall(id: string, isRunning: boolean): void {
  state.page ??= holdPageLock();
  state.watcher ??= startWatcher(state.page);
  if (isRunning) state.running.push(id);
  else state.running.pop();
  state.watcher.postMessage(state.running.at(-1) ?? '');
}

/** Ends when the mark is stored: then the plugin may start. */
export async function markStart(id: string): Promise<void> {
  if (document.hidden) return;
  state.page ??= holdPageLock();
  const { page } = state;
  clearTimeout(state.marked.get(id));
  state.marked.set(id, setTimeout(unmarkStart, trial, id));
  await attempt('mark-plugin', () => partingStore.runStep((step) => step.put(prefix + id, page), 'lasting'));
}

export function unmarkStart(id: string): void {
  if (!state.marked.has(id)) return;
  clearTimeout(state.marked.get(id));
  state.marked.delete(id);
  void attempt('unmark-plugin', () => partingStore.removeItem(prefix + id));
}

function hasAnswer(page: string): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isThere: boolean): void => {
      clearTimeout(timer);
      channel.removeEventListener('message', listen);
      resolve(isThere);
    };
    const listen = ({ data }: MessageEvent): unknown => data === answerOf(page) && end(true);
    const timer = setTimeout(end, patience, false);
    channel.addEventListener('message', listen);
    channel.postMessage(page);
  });
}

async function isPageOpen(page: string): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return page === state.page || held.some(({ name }) => name === pageLock(page));
}

const isPageFrozen = async (page: string): Promise<boolean> =>
  page !== state.page && !((await isPageOpen(page)) && (await hasAnswer(page)));

async function listMarked(): Promise<string[]> {
  const keys = (await partingStore.keys()).filter((key) => key.startsWith(prefix));
  const frozen = await Promise.all(
    keys.map(async (key) => {
      const page = await partingStore.getItem<string>(key);
      return page && (await isPageFrozen(page)) ? key.slice(prefix.length) : [];
    }),
  );
  return frozen.flat();
}

/** Each becomes a mark, which stays until the plugin starts again. */
async function listNoted(): Promise<string[]> {
  const noted: string[] = [];
  await takeNotes(async (page, id) => {
    if (!id) return !(await isPageOpen(page));
    if (!(await isPageFrozen(page))) return false;
    noted.push(id);
    await attempt('mark-plugin', () => partingStore.setItem(prefix + id, page));
    return true;
  });
  return noted;
}

/** The plugins that were running when their page stopped answering. */
export const listFrozen = async (): Promise<Set<string>> =>
  new Set((await Promise.all([listMarked(), listNoted()])).flat());
