import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setHost } from '../../core/host';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { ensureDisclosureSeen } from './onboarding';
import { openPermissionModal, resetLocationPreflight } from './permission-modal';
import { readPermissionRecord } from './permission-record';

const find = (selector: string) => document.querySelector(selector) as HTMLElement;
const rows = () => [...document.querySelectorAll<HTMLElement>('.perm-row')];
const done = () => find('#permDone').click();

function answerQueries(state: string): void {
  vi.spyOn(navigator.permissions, 'query').mockImplementation(async () => ({ state }) as PermissionStatus);
}

afterEach(() => document.body.replaceChildren());

test('in a browser, a blocked permission says how to allow it and has no button', async () => {
  answerQueries('denied');
  const closed = openPermissionModal();
  await expect.poll(() => rows()[0]?.className).toContain('is-blocked');
  expect(rows()).toHaveLength(4);
  expect(rows()[0].querySelector('button')).toBeNull();
  expect(rows()[0].textContent).toContain('site settings');
  await openPermissionModal(); // one is open: resolves at once
  await userEvent.keyboard('{Escape}');
  await closed;
  expect(find('#permModal')).toBeNull();
});

test('when the answer takes the focused button away, the keys still belong to the dialog', async () => {
  let answer = (_status: PermissionStatus): void => {};
  const answered = new Promise<PermissionStatus>((resolve) => {
    answer = resolve;
  });
  vi.spyOn(navigator.permissions, 'query').mockReturnValue(answered);
  const pageKeys = vi.fn();
  document.addEventListener('keydown', pageKeys);
  const closed = openPermissionModal();
  await expect.poll(() => document.activeElement?.className).toContain('perm-btn');
  answer({ state: 'granted' } as PermissionStatus);
  await expect.poll(() => document.activeElement).toBe(document.body);
  await userEvent.keyboard('m{Escape}');
  await closed;
  expect(pageKeys).not.toHaveBeenCalled();
  document.removeEventListener('keydown', pageKeys);
});

test('the disclosure is shown once, and only its button closes it', async () => {
  answerQueries('prompt');
  const seen = Promise.all([ensureDisclosureSeen(), ensureDisclosureSeen()]);
  await userEvent.keyboard('{Escape}');
  await userEvent.click(find('#permModal'), { position: { x: 2, y: 2 } });
  expect(find('.perm-card').contains(document.activeElement)).toBe(true);
  expect(readPermissionRecord().disclosureSeen).toBe(false);
  expect(find('#permDone').textContent?.trim()).toBe('Continue');
  done();
  await seen;
  expect(readPermissionRecord().disclosureSeen).toBe(true);
  await ensureDisclosureSeen();
  expect(find('#permModal')).toBeNull();
});

test('allowing the location in the Android app asks the system and shows the new state', async () => {
  answerQueries('granted');
  let isAllowed = false;
  const location = fakeLocationPlugin({
    diagnostics: async () => ({ fine: isAllowed, background: true, notifications: true }),
    requestLocationPermissionOs: async () => {
      isAllowed = true;
      return { granted: true };
    },
  }).plugin;
  setHost({ kind: 'android', location });
  const reset = vi.fn();
  resetLocationPreflight.connect(reset);
  const closed = openPermissionModal();
  await expect.poll(() => find('#permCount').textContent).toBe('4 of 6 allowed');
  const button = rows()[0].querySelector('button');
  button?.click();
  expect(button?.disabled).toBe(true);
  expect(button?.textContent?.trim()).toBe('Asking…');
  await expect.poll(() => find('#permCount').textContent).toBe('All set — every permission is allowed');
  expect(reset).toHaveBeenCalledOnce();
  done();
  await closed;
});

test('a shell that cannot open its settings tells the way there', async () => {
  answerQueries('granted');
  setHost({
    kind: 'android',
    location: fakeLocationPlugin({ diagnostics: async () => ({ permanentlyDenied: true }) }).plugin,
  });
  const closed = openPermissionModal();
  await expect.poll(() => find('.is-settings')?.textContent?.trim()).toBe('Open settings');
  find('.is-settings').click();
  await expect.poll(() => find('#qStatusBanner')?.textContent).toContain('Could not open app settings');
  done();
  await closed;
});
