/**
 * Controls of the page name their action in `data-click`, `data-change` or `data-input`. `data-args` is a JSON list of
 * arguments; after them, `change` and `input` pass the control's value, or a checkbox's state.
 */
import { recordError } from './error-log';

// biome-ignore lint/suspicious/noExplicitAny: each action checks the arguments that its markup passes
type PageAction = (...args: any[]) => unknown;
const actions = new Map<string, PageAction>();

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
    await actions.get(name)?.(...args);
  } catch (error) {
    recordError(error, `action/${name}`);
  }
}

const controlEvents = ['click', 'change', 'input'] as const;

/** A control whose actions are all missing from this build is hidden. */
export function bindControls(root: ParentNode): void {
  for (const control of root.querySelectorAll<HTMLInputElement>('[data-click], [data-change], [data-input]')) {
    const bound = controlEvents.filter((event) => actions.has(control.dataset[event] ?? ''));
    if (bound.length === 0) control.hidden = true;
    for (const event of bound) {
      control.addEventListener(event, () => {
        const args: unknown[] = JSON.parse(control.dataset.args ?? '[]');
        if (event !== 'click') args.push(control.type === 'checkbox' ? control.checked : control.value);
        void runPageAction(control.dataset[event] ?? '', ...args);
      });
    }
  }
}
