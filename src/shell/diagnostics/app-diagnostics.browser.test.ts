/*
 * Checks the report for support as text, and then the dialog that shows and copies it. The first
 * test reads it on a page without a map, the second makes its sources fail or hang, and the third
 * follows the button from disabled to copied. The report is built from the browser's real storage
 * and permissions except where a test replaces them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { archiveStore } from '../../archives/offline-stores';
import { recordError } from '../../core/error-log';
import { openAppDiagnostics, writeAppReport } from './app-diagnostics';
import { getQuarlMapDiagnostics } from './map-report';

const find = (selector: string) => document.querySelector(selector) as HTMLElement;
const button = (label: string) =>
  [...document.querySelectorAll('button')].find(
    ({ textContent }) => textContent?.trim() === label,
  ) as HTMLButtonElement;

afterEach(() => document.body.replaceChildren());

test('the report tells of build, storage, permissions and errors without a map', async () => {
  recordError(new Error('no graphics'), 'map');
  const report = await writeAppReport();
  // `version` has 7 characters and is padded to 12, hence five spaces.
  expect(report).toMatch(/^version {5}\d/);
  expect(report).toContain('errors      1 recorded this session');
  expect(report).toContain('OPFS maps   0 B\nexports     0 B\n');
  expect(report).toMatch(/^permissions\n {2}location {7}\w+$/m);
  expect(report).toContain('[map]: Error: no graphics');
  expect(await getQuarlMapDiagnostics()).toMatchObject({ zoom: null, center: null, archives: { stranded: 0 } });
});

test('what fails or never answers is left out, and the rest is there', async () => {
  // With fake timers the time limit of the probes passes at once instead of after real seconds.
  vi.useFakeTimers();
  // A rejection, whose message must show in the report; the two promises below never settle, so
  // the time limit has to end them.
  vi.spyOn(archiveStore, 'iterate').mockRejectedValue(new Error('storage is gone'));
  vi.spyOn(navigator.permissions, 'query').mockReturnValue(new Promise(() => {}));
  vi.spyOn(navigator.storage, 'estimate').mockReturnValue(new Promise(() => {}));
  const reading = writeAppReport();
  await vi.runAllTimersAsync();
  const report = await reading;
  expect(report).toContain('storage     (unavailable: storage is gone)');
  expect(report).toContain('permissions (probe failed)');
  // The map's part survives because its storage figures become null one by one.
  expect(report).toContain('▸ map');
});

test('the text can be copied once it is complete', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Not awaited, since the promise stays open as long as the dialog does.
  void openAppDiagnostics();
  expect(button('Copy diagnostics').disabled).toBe(true);
  await expect.poll(() => button('Copy diagnostics').disabled).toBe(false);
  // Read before the click, to compare the clipboard with the text that was on show.
  const report = find('#appDiagBody').textContent;
  button('Copy diagnostics').click();
  await expect.poll(() => button('Diagnostics copied')).toBeTruthy();
  expect(writeText).toHaveBeenCalledWith(report);
});
