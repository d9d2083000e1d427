/*
 * Drives the console with real key presses and checks what it shows and prints. The shortcut is
 * installed once for the module, and before each test the page is emptied and a backquote opens
 * the console. Most checks go through `run`, which types a line and returns the text that it
 * added. Output that arrives later, such as a rejected import or the location report, is polled
 * for instead.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setHost } from '../../core/host';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { addPageActions } from '../../ui/page-actions';
import { toggleDeveloperConsole } from './developer-console';
import { installDeveloperConsole } from './install-console';

const strip = () => document.getElementById('ql-console');
const field = () => document.getElementById('ql-console-in') as HTMLInputElement;
const output = () => document.getElementById('ql-console-out')?.textContent ?? '';

// The shortcut calls the console by the name of its page action, so the real function is
// registered under that name.
addPageActions({ toggleDeveloperConsole });
installDeveloperConsole();

beforeEach(async () => {
  document.body.replaceChildren();
  await userEvent.keyboard('`');
  // The focus comes from a timer after opening, so it has to be polled for; typing earlier would
  // miss the field.
  await expect.poll(() => document.activeElement?.id).toBe('ql-console-in');
});

/** What the line printed below its echo. */
async function run(line: string): Promise<string[]> {
  // Output is appended at the end, so everything past this length belongs to the new line. After
  // `clear` the offset would be too large, which is why that command is typed by hand below.
  const before = output().length;
  await userEvent.fill(field(), line);
  await userEvent.keyboard('{Enter}');
  const [echo, ...printed] = output().slice(before).trimEnd().split('\n');
  // The echo shows the line as it was typed, with its spaces and capitals, not the normalized
  // name.
  expect(echo).toBe(`> ${line}`);
  return printed;
}

test('the backquote shows and hides the console, and is a letter in other fields', async () => {
  expect(strip()?.classList).toContain('open');
  await userEvent.keyboard('`');
  await expect.poll(() => strip()?.className).toBe('');
  // The key that closes the console must not leave its character in the field.
  expect(field().value).toBe('');
  const other = document.body.appendChild(document.createElement('input'));
  other.focus();
  // The shortcut leaves the key alone in a text field other than the console's, so the character
  // is typed and the console stays closed.
  await userEvent.keyboard('`');
  expect(other.value).toBe('`');
  expect(strip()?.className).toBe('');
});

test('a command runs whatever its letters and spaces, away from the shortcut keys of the page', async () => {
  const pageKeys = vi.fn();
  // This listener is in the bubble phase, so a key that the console's field stops never reaches
  // it.
  document.addEventListener('keydown', pageKeys);
  const exportGearCSV = vi.fn();
  addPageActions({ exportGearCSV });
  expect(await run('  EXPORT   Gear  CSV ')).toEqual(['running: export gear csv…']);
  // Without arguments: `print` is not passed on to the page action.
  expect(exportGearCSV).toHaveBeenCalledWith();
  expect(pageKeys).not.toHaveBeenCalled();
  document.removeEventListener('keydown', pageKeys);
});

test('lines that do nothing say why', async () => {
  const importMap = () => Promise.reject(new Error('no file'));
  addPageActions({ importMap });
  // A name that plain objects inherit must not count as a command.
  expect(await run('constructor')).toEqual(['unknown command: constructor   (type `help`)']);
  expect(await run('export team')).toEqual(['running: export team…', 'unavailable: window.exportTeamJSON() not found']);
  await run('import map');
  // The rejection may be printed after `run` has returned, so the output is polled.
  await expect.poll(output).toContain('error: no file');
});

test('the lists name every command', async () => {
  expect(await run('import')).toEqual(['map', 'pois', 'gear', 'team', 'saved'].map((subject) => `  import ${subject}`));
  const help = await run('help');
  // 16 commands of the table and `clear`, which the console handles itself.
  expect(help).toHaveLength(17);
  // This name has exactly 15 characters, the width of the column, so no space is left before the
  // dash.
  expect(help).toContain('  export gear csv— export the gear list as CSV');
  expect(help.at(-1)).toBe('  clear          — clear this console');
  await userEvent.fill(field(), 'clear');
  await userEvent.keyboard('{Enter}');
  expect(output()).toBe('');
});

test('the location report reads the phone afresh', async () => {
  await run('gps');
  await expect.poll(output).toContain('web build — GPS uses the browser');
  const device = { manufacturer: 'Acme', model: 'Ridge', release: '14', sdkInt: 34, playServices: 'missing' };
  const access = { fine: true, coarse: true, servicesEnabled: true, gpsProvider: true, networkProvider: false };
  // The host is replaced between two runs in the same console, which shows that nothing is kept
  // from the first report.
  setHost({
    kind: 'android',
    location: fakeLocationPlugin({ diagnostics: async () => ({ ...device, ...access }) }).plugin,
  });
  await run('gps');
  await expect
    .poll(output)
    .toContain(
      [
        'device      Acme Ridge (Android 14, API 34)',
        'permission  fine=true coarse=true',
        'location on true   gps=true network=false',
        'play svcs   missing (using the GPS chip directly)',
      ].join('\n'),
    );
});
