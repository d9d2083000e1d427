/**
 * A command line at the top of the window, for support and for those who like keys better than panels. Its texts are
 * English and never translated. Scripts reach it as `_qlConsole`.
 */
import { errorText } from '../../core/error-text';
import { moduleState } from '../../core/module-state';
import { draw, html } from '../../ui/markup';
import { commands } from './commands';
import './developer-console.css';

/**
 * The strip is built on first use and kept here, so closing and reopening keeps the output.
 */
const state = moduleState(() => ({ strip: undefined as HTMLElement | undefined }));

/**
 * Goes through `strip()`, so looking up a part builds the console if there is none yet.
 */
const find = (selector: string) => strip().querySelector(selector) as HTMLElement;
const field = () => find('#ql-console-in') as HTMLInputElement;

/**
 * Builds the console once. The element is stored before it is drawn and greeted, because `print`
 * calls `strip()` again and must get this same element rather than start another one.
 */
function strip(): HTMLElement {
  if (state.strip) return state.strip;
  state.strip = Object.assign(document.createElement('section'), { id: 'ql-console', ariaLabel: 'Developer console' });
  state.strip.translate = false;
  draw(
    state.strip,
    html`
      <pre id="ql-console-out" role="log" tabindex="0"></pre>
      <label class="ql-console-line">
        &gt;
        <input
          id="ql-console-in"
          type="text"
          aria-label="Command"
          placeholder="type help"
          autocomplete="off"
          autocapitalize="off"
          autocorrect="off"
          spellcheck="false"
          @keydown=${takeKey}
        />
      </label>
    `,
  );
  document.body.append(state.strip);
  // Set when the strip is first built; until then scripts find no `_qlConsole`.
  Object.assign(globalThis, { _qlConsole: { toggle: toggleDeveloperConsole, open, close, print } });
  print('QUARLITH console — type `help`. Close with ~ or Esc.');
  return state.strip;
}

/**
 * Appends a text node, so markup in a message shows as plain characters. Without an argument it
 * prints an empty line. The scrolling keeps the newest line in view.
 */
function print(text: unknown = ''): void {
  const output = find('#ql-console-out');
  output.append(`${text}\n`);
  output.scrollTop = output.scrollHeight;
}

const isOpen = (): boolean => strip().classList.contains('open');

function open(): void {
  strip().getBoundingClientRect(); // a new strip slides in from where it is now
  strip().classList.add('open');
  // The console may have been closed again during the delay, and then the focus must stay where it
  // is.
  setTimeout(() => isOpen() && field().focus(), 60);
}

function close(): void {
  strip().classList.remove('open');
  // Without this, further typing would still go to the hidden field.
  field().blur();
}

export const toggleDeveloperConsole = (): void => (isOpen() ? close() : open());

function takeKey(event: KeyboardEvent): void {
  event.stopPropagation(); // what is typed here is no shortcut
  if (event.key === 'Escape') close();
  // An Enter that confirms an input method's composition belongs to the text and doesn't run the
  // line.
  if (event.key !== 'Enter' || event.isComposing) return;
  const line = field().value;
  // Emptied before the command runs, so the next line can be typed while a slow one is at work.
  // Commands aren't queued, and their output can mix.
  field().value = '';
  void run(line);
}

/**
 * `  EXPORT   Gear  CSV ` becomes `export gear csv` for the lookup, while the echo keeps what was
 * typed. The console's own words are tested before the table, so a table entry called `help`, `?`,
 * `clear`, `export` or `import` would not run.
 */
async function run(line: string): Promise<void> {
  const name = line.trim().toLowerCase().replace(/\s+/g, ' ');
  if (!name) return;
  print(`> ${line}`);
  const command = commands.get(name);
  if (name === 'help' || name === '?') listCommands();
  else if (name === 'clear') find('#ql-console-out').replaceChildren();
  else if (name === 'export' || name === 'import') listCommands(`${name} `);
  else if (!command) print(`unknown command: ${name}   (type \`help\`)`);
  else {
    print(`running: ${name}…`);
    try {
      // The await brings rejected promises into the catch too, so a failed command ends in a
      // printed line.
      await command.run(print);
    } catch (error) {
      print(`error: ${errorText(error)}`);
    }
  }
}

/** All with their descriptions, or the names that begin with the prefix. */
function listCommands(prefix?: string): void {
  // The prefix ends in a space: `export ` matches `export map`, but not a name that merely starts
  // with the same letters.
  if (prefix) {
    for (const name of commands.keys()) if (name.startsWith(prefix)) print(`  ${name}`);
    return;
  }
  // The column fits names of up to 15 characters; a longer one would push its dash to the right.
  for (const [name, { description }] of commands) print(`  ${name.padEnd(15)}— ${description}`);
  print(`  ${'clear'.padEnd(15)}— clear this console`);
}
