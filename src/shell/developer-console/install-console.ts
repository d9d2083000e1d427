/** The key that shows the developer console, which is loaded when it is first asked for. */
import { pageAction } from '../../ui/page-actions';

const toggleDeveloperConsole = pageAction('toggleDeveloperConsole');

/** Everywhere but in the console's own field, a text field gets the character. */
const takesText = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  target.id !== 'ql-console-in' &&
  (target.isContentEditable || target.matches('input, textarea'));

function toggleOnBackquote(event: KeyboardEvent): void {
  const isBackquote = event.key === '`' || event.key === '~' || event.code === 'Backquote';
  if (!isBackquote || takesText(event.target)) return;
  event.preventDefault();
  if (!event.repeat) void toggleDeveloperConsole();
}

/** In the capture phase, before every other handler. */
export const installDeveloperConsole = (): void =>
  document.addEventListener('keydown', toggleOnBackquote, { capture: true });
