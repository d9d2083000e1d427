/**
 * Some code freezes the page, and nothing stops it. A plugin with such code would start with each load of the page, and
 * the user would never get back to the map. So a plugin is marked while it starts: one that still has the mark of a page
 * that has gone, or doesn't answer, was running when that page froze.
 */
import { attempt } from '../core/error-log';
import { moduleState } from '../core/module-state';
import { makeRandomId } from '../core/random-id';
import { partingStore } from '../core/storage/key-value-store';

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

async function isPageFrozen(page: string): Promise<boolean> {
  if (page === state.page) return false;
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return !held.some(({ name }) => name === pageLock(page)) || !(await hasAnswer(page));
}

/** The plugins that were starting when their page stopped answering. */
export async function listFrozen(): Promise<Set<string>> {
  const keys = (await partingStore.keys()).filter((key) => key.startsWith(prefix));
  const frozen = await Promise.all(
    keys.map(async (key) => {
      const page = await partingStore.getItem<string>(key);
      return page && (await isPageFrozen(page)) ? key.slice(prefix.length) : [];
    }),
  );
  return new Set(frozen.flat());
}
