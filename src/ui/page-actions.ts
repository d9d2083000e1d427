/**
 * Controls of the page name their action in `data-click`, `data-change` or `data-input`. `data-args` is a JSON list of
 * arguments; after them, `change` and `input` pass the control's value, or a checkbox's state.
 *
 * The actions are known from the start. The first call of one loads its feature.
 */
import { attempt, recordError } from '../core/error-log';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { wait } from '../core/timing';
import { showToast } from './toasts';

// biome-ignore lint/suspicious/noExplicitAny: each action checks the arguments that its markup passes
type PageAction = (...args: any[]) => unknown;
/** What a `feature.ts` exports: its actions, and what is to be done once when it has loaded. */
export type Feature = { start?: () => void; [action: string]: PageAction | undefined };

const actions = new Map<string, PageAction>();
/** Those of features that haven't loaded yet, with what loads them. */
const laterActions = new Map<string, () => Promise<void>>();

const state = moduleState(() => ({
  /** Clicked, and not yet there: a second click would undo the first. */
  awaited: new Set<string>(),
  /** Until the actions that were called before they were there have begun. */
  lateCalls: undefined as Promise<void> | undefined,
}));

/** The native shells and the developer console call actions as window globals. */
export function addPageActions({ start: _, ...added }: Feature): void {
  for (const [name, action] of Object.entries(added)) {
    if (!action) continue;
    if (actions.has(name) && !laterActions.delete(name)) throw new Error(`page action ${name} exists already`);
    actions.set(name, action);
    Object.assign(globalThis, { [name]: action });
  }
}

/** Returns what loads the feature ahead of need. A load that failed is tried again by the next call. */
export function addFeature(names: string[], load: () => Promise<Feature>): () => Promise<void> {
  let loading: Promise<void> | undefined;
  const loadOnce = (): Promise<void> => {
    loading ??= load().then(startFeature, (error) => {
      loading = undefined;
      throw error;
    });
    return loading;
  };
  const loadNow = (): Promise<void> =>
    loadOnce().catch((error) => {
      showToast(
        translateText('Part of the app could not be loaded. Check the connection and try again, or reload the page.'),
        { type: 'error', duration: 12_000 },
      );
      throw error;
    });
  for (const name of names) {
    addPageActions({
      [name]: (...args) => {
        const loading = loadNow();
        noteLateCall(loading);
        return loading.then(() => actions.get(name)?.(...args));
      },
    });
    laterActions.set(name, loadOnce);
  }
  return loadOnce;
}

function noteLateCall(loading: Promise<void>): void {
  const begun = Promise.allSettled([state.lateCalls, loading])
    .then(() => wait(0)) // the action runs up to where it waits for something itself
    .then(() => {
      if (state.lateCalls === begun) state.lateCalls = undefined;
    });
  state.lateCalls = begun;
}

/** Ends when the actions that were called before they were there have begun. */
export const lateCallsBegun = async (): Promise<void> => state.lateCalls;

/**
 * For what users do next, such as a tap on the map for the tool that they have just chosen: runs after the actions that
 * were called before, some of which may still have to load. Returns whether it could run at once.
 */
export function runInTurn(run: () => void): boolean {
  const { lateCalls } = state;
  if (lateCalls) void lateCalls.then(() => runInTurn(run));
  else run();
  return !lateCalls;
}

/** For an action that is likely to be called next. */
export function preloadAction(name = ''): void {
  const load = laterActions.get(name);
  load?.().catch(() => {}); // the call tries again
}

function startFeature(feature: Feature): void {
  addPageActions(feature);
  void attempt('start-feature', () => feature.start?.());
}

/** Undefined when the app has no such action. */
export const findPageAction = (name: string): PageAction | undefined => actions.get(name);

/** A call from a module to an action of a feature above it, or of one that loads later. Undefined when it failed. */
export const pageAction = <Args extends unknown[], Result = void>(name: string) =>
  Object.assign((...args: Args) => runPageAction(name, ...args) as Promise<Result | undefined>, {
    exists: () => actions.has(name),
  });

/** What ends or closes something: while its feature hasn't loaded, there is nothing to end. */
export const loadedAction =
  (name: string) =>
  (...args: unknown[]): void => {
    if (!laterActions.has(name)) void runPageAction(name, ...args);
  };

/** Runs an action by name; a missing one is skipped, a failing one is recorded. */
export async function runPageAction(name: string, ...args: unknown[]): Promise<unknown> {
  try {
    return await actions.get(name)?.(...args);
  } catch (error) {
    recordError(error, `action/${name}`);
  }
}

const noticeableWait = 200; // milliseconds

/** Marks what was pressed while the action's feature loads: in a sheet that has closed, the button that opens it. */
export function markWhileLoading(control: Element, action: string): void {
  const load = laterActions.get(action);
  if (!load) return;
  let marked: Element | null = null;
  const timer = setTimeout(() => {
    const closedSheet = control.closest('.ct-sheet:not(.open)');
    marked = closedSheet ? document.querySelector(`[aria-controls="${closedSheet.id}"]`) : control;
    marked?.setAttribute('aria-busy', 'true');
  }, noticeableWait);
  const end = (): void => {
    clearTimeout(timer);
    marked?.removeAttribute('aria-busy');
  };
  load().then(end, end);
}

async function pressPageAction(control: Element, name: string, args: unknown[]): Promise<void> {
  const press = JSON.stringify([name, args]);
  if (laterActions.has(name)) {
    if (state.awaited.has(press)) return;
    state.awaited.add(press);
    markWhileLoading(control, name);
  }
  await runPageAction(name, ...args);
  state.awaited.delete(press);
}

const controlEvents = ['click', 'change', 'input'] as const;

const findControls = (root: ParentNode) =>
  root.querySelectorAll<HTMLInputElement>('[data-click], [data-change], [data-input]');

/** Hides each control whose actions are all missing from this build. */
function hideDeadControls(root: ParentNode): void {
  for (const control of findControls(root)) {
    if (!controlEvents.some((event) => actions.has(control.dataset[event] ?? ''))) control.hidden = true;
  }
}

export function bindControls(root: ParentNode): void {
  hideDeadControls(root);
  for (const control of findControls(root)) {
    // A finger stays for a tenth of a second.
    control.addEventListener('pointerdown', () => preloadAction(control.dataset.click));
    for (const event of controlEvents.filter((name) => control.dataset[name])) {
      control.addEventListener(event, () => {
        const name = control.dataset[event] ?? '';
        const args: unknown[] = JSON.parse(control.dataset.args ?? '[]');
        if (event === 'click') void pressPageAction(control, name, args);
        else void runPageAction(name, ...args, control.type === 'checkbox' ? control.checked : control.value);
      });
    }
  }
}

declare global {
  /** What was pressed before the app could answer: see `public/head/early-press.js`. */
  var earlyPress: HTMLElement | null | undefined;
}

export function repeatEarlyPress(): void {
  const { earlyPress: control } = globalThis;
  window.onclick = null;
  globalThis.earlyPress = null;
  control?.removeAttribute('aria-busy');
  control?.click();
}
