/**
 * Controls of the page name their action in `data-click`, `data-change` or `data-input`. `data-args` is a JSON list of
 * arguments; after them, `change` and `input` pass the control's value, or a checkbox's state.
 */
import { recordError } from '../core/error-log';
import { moduleState } from '../core/module-state';

// biome-ignore lint/suspicious/noExplicitAny: each action checks the arguments that its markup passes
type PageAction = (...args: any[]) => unknown;
const actions = new Map<string, PageAction>();

/** Adds the actions that aren't there at the start; undefined once they are, or when all were. */
const state = moduleState(() => ({
  loadMore: undefined as (() => Promise<unknown>) | undefined,
  /** The actions that have been pressed and wait for it. */
  pressed: new Set<string>(),
}));

export function setActionLoader(loadMore?: () => Promise<unknown>): void {
  state.loadMore = loadMore;
}

/** The native shells and the developer console call actions as window globals. */
export function addPageActions(added: Record<string, PageAction>): void {
  for (const [name, action] of Object.entries(added)) {
    if (actions.has(name)) throw new Error(`page action ${name} exists already`);
    actions.set(name, action);
  }
  Object.assign(globalThis, added);
}

export const findPageAction = (name: string): PageAction | undefined => actions.get(name);

/** Runs an action by name; a missing one is skipped, a failing one is recorded. */
export async function runPageAction(name: string, ...args: unknown[]): Promise<void> {
  try {
    if (!actions.has(name)) await state.loadMore?.();
    await actions.get(name)?.(...args);
  } catch (error) {
    recordError(error, `action/${name}`);
  }
}

/** A second press while the first one waits would undo it. */
async function pressPageAction(name: string, args: unknown[]): Promise<void> {
  if (state.pressed.has(name)) return;
  if (!actions.has(name)) state.pressed.add(name);
  await runPageAction(name, ...args);
  state.pressed.delete(name);
}

const controlEvents = ['click', 'change', 'input'] as const;

const findControls = (root: ParentNode) =>
  root.querySelectorAll<HTMLInputElement>('[data-click], [data-change], [data-input]');

/** Hides each control whose actions are all missing from this build. */
export function hideDeadControls(root: ParentNode): void {
  for (const control of findControls(root)) {
    if (!controlEvents.some((event) => actions.has(control.dataset[event] ?? ''))) control.hidden = true;
  }
}

export function bindControls(root: ParentNode): void {
  if (!state.loadMore) hideDeadControls(root);
  for (const control of findControls(root)) {
    for (const event of controlEvents.filter((name) => control.dataset[name])) {
      control.addEventListener(event, () => {
        const name = control.dataset[event] ?? '';
        const args: unknown[] = JSON.parse(control.dataset.args ?? '[]');
        if (event === 'click') void pressPageAction(name, args);
        else void runPageAction(name, ...args, control.type === 'checkbox' ? control.checked : control.value);
      });
    }
  }
}
