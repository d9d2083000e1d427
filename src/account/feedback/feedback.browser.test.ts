import { beforeEach, expect, test, vi } from 'vitest';
import { recordError } from '../../core/error-log';
import { resetModuleState } from '../../core/module-state';
import { services } from '../../core/services';
import { writeLastingText } from '../../core/storage/lasting-text';
import { accountAddress, createAccountService } from '../../testing/account-service';
import { openFeedbackDialog } from './dialog';
import { startAutoErrorReports } from './error-reports';
import { flushFeedbackQueue, queueFeedback, readFeedbackQueue, startFeedbackQueueFlush } from './queue';
import type { FeedbackReport } from './report';

let service: ReturnType<typeof createAccountService>;

/** From now on, the service answers nothing but this. With the status 200, it is the sign-in page of a network. */
const refuseWith = (status: number, error?: string) =>
  vi.stubGlobal('fetch', async () =>
    status === 200
      ? new Response('<html>', { headers: { 'Content-Type': 'text/html' } })
      : Response.json({ error }, { status }),
  );
const setOnline = (isOnline: boolean) => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
const report = (message: string): FeedbackReport => ({ category: 'idea', message });
const queued = () => readFeedbackQueue().map(({ body }) => body.message);
const arrived = () => service.feedback.map(({ message }) => message);

const find = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(`#qDlgBackdrop.open ${selector}`) as Found;
const note = () => find('#fbNote')?.textContent;
const press = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.q-dlg-btn')]
    .find(({ textContent }) => textContent?.trim() === label)
    ?.click();

function fill(selector: string, text: string): void {
  find(selector).value = text;
  find(selector).dispatchEvent(new Event('input'));
}

async function open(): Promise<void> {
  void openFeedbackDialog();
  await expect.poll(() => find('#fbMessage')).toBeTruthy();
}

beforeEach(() => {
  localStorage.clear();
  writeLastingText('quarlith_fb_queue', null);
  resetModuleState();
  service = createAccountService();
  vi.stubGlobal('fetch', service.fetch);
  services.account = accountAddress;
  document.body.replaceChildren();
});

test('a report says what the user typed and ticked, and no more', async () => {
  localStorage.setItem('quarl_anon_id', 'device');
  await open();
  press('Send');
  expect(note()).toBe('Please tell us what happened first.');
  fill('#fbMessage', '  The arrow is frozen ');
  fill('#fbEmail', 'ann');
  press('Send');
  expect(note()).toBe('That email address does not look right.');
  fill('#fbEmail', '');
  find('#fbIncludeDiag').click();
  press('Send');
  await expect.poll(note).toBe('Thanks — that reached us.');
  expect(service.feedback).toEqual([
    { category: 'bug', message: 'The arrow is frozen', anonId: 'device', platform: 'web', appVersion: '1.18.18' },
  ]);
  press('Done');
  await open();
  expect(find('#fbMessage').value).toBe('');
});

test('what was typed is there again until it is sent, also in the next page', async () => {
  await open();
  fill('#fbMessage', 'Half a tho');
  press('Cancel');
  resetModuleState();
  await open();
  expect(find('#fbMessage').value).toBe('Half a tho');
});

const unreachable = "Could not reach the server. Your report is saved and will send when you're back online.";

test.each([
  [503, undefined, ['x'], unreachable],
  [200, undefined, ['x'], unreachable],
  [400, 'bad_email', [], 'That email address does not look right.'],
  [400, '__proto__', [], 'That report was rejected. Please check the fields and try again.'],
  [429, 'daily_limit', [], "You've sent a lot of reports today — please try again tomorrow."],
])('an answer of %s %s is told, and what can still arrive is kept', async (status, error, kept, message) => {
  refuseWith(status, error);
  await open();
  fill('#fbMessage', 'x');
  press('Send');
  await expect.poll(note).toBe(message);
  expect(queued()).toEqual(kept);
  expect(find('#fbMessage')?.value).toBe(kept.length > 0 ? undefined : 'x');
});

test('overlapping flushes send a report once, keep what is added meanwhile, and what the service is too busy for', async () => {
  setOnline(false);
  await open();
  fill('#fbMessage', 'one');
  press('Send');
  await expect.poll(note).toMatch(/^You're offline — saved/);
  await queueFeedback(report('two'));

  const send = vi.fn(async (...request: Parameters<typeof fetch>) => {
    if (send.mock.calls.length === 1) await queueFeedback(report('three'));
    return send.mock.calls.length === 2 ? Response.json({}, { status: 429 }) : service.fetch(...request);
  });
  vi.stubGlobal('fetch', send);
  const [first] = await Promise.all([flushFeedbackQueue(), flushFeedbackQueue()]);
  expect(first).toEqual({ sent: 1, kept: 1 });
  expect(arrived()).toEqual(['one', 'two', 'three']);
  expect(queued()).toEqual([]);
});

test.each([
  ['the network comes back', () => window.dispatchEvent(new Event('online'))],
  ['the user returns to the app', () => document.dispatchEvent(new Event('visibilitychange'))],
])('what waits is sent when %s', async (_, happen) => {
  startFeedbackQueueFlush();
  await flushFeedbackQueue(); // the one of the start has ended
  await queueFeedback(report('waiting'));
  happen();
  await expect.poll(arrived).toEqual(['waiting']);
});

test('of more than five waiting reports the automatic ones go first, and after 30 days all', async () => {
  const messages = ['a', 'b', '[auto-error] 1', 'c', '[auto-error] 2', 'd', 'e'];
  for (const message of messages) await queueFeedback(report(message));
  expect(queued()).toEqual(['a', 'b', 'c', 'd', 'e']);
  await queueFeedback(report('f'));
  expect(queued()).toEqual(['b', 'c', 'd', 'e', 'f']);
  vi.useFakeTimers({ now: Date.now() + 30 * 24 * 3_600_000, toFake: ['Date'] });
  expect(queued()).toEqual([]);
});

test('the latest failure is reported after 15 s, each once a day, and five for each start', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  services.supportContact = 'help@quarlith.test';
  recordError('before the start');
  startAutoErrorReports();
  recordError(new TypeError('x is null'), 'map');
  for (let count = 0; count < 20; count++) recordError('latest', 'tiles');
  await vi.advanceTimersByTimeAsync(15_000);
  await expect.poll(() => service.feedback).toHaveLength(1);
  expect(service.feedback[0]).toMatchObject({
    category: 'bug',
    message: '[auto-error] error ×20 @ tiles\nlatest',
    email: 'help@quarlith.test',
    diag: 'seq=3 age=15s count=20 platform=web ver=1.18.18',
  });

  const again = async (message: string, where: string) => {
    recordError(message, where);
    await vi.advanceTimersByTimeAsync(15_000);
  };
  await again('latest', 'elsewhere');
  for (let error = 2; error <= 6; error++) await again(`error ${error}`, '');
  expect(service.feedback).toHaveLength(5);
});
