import { beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import type { RestoreKeyAnswer } from '../../core/host-plugins';
import { services } from '../../core/services';
import { accountAddress, createAccountService } from '../../testing/account-service';
import { changeSession } from './account-state';
import { restoreKeyManager } from './restore-keys';

const day = 86_400_000;
const texts = new Map<string, string>();
let service: ReturnType<typeof createAccountService>;
/** The device's credential store: its key, or why it gives none. */
let vault: RestoreKeyAnswer;
const clear = vi.fn(async () => {});

beforeEach(() => {
  vi.useFakeTimers();
  texts.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => texts.set(key, text),
    removeItem: (key: string) => texts.delete(key),
  });
  service = createAccountService();
  vi.stubGlobal('fetch', vi.fn(service.fetch));
  services.account = accountAddress;
  vault = { status: 'key', responseJson: 'credential' };
  clear.mockClear();
  setHost({ kind: 'android', restoreKeys: { create: async () => vault, find: async () => vault, clear } });
});

function signIn(): void {
  const sessionToken = service.signIn('ana@example.org');
  changeSession({ email: 'ana@example.org', callsign: null, sessionToken, isRemembered: true }, 'signed-in');
}
const countRequests = () => vi.mocked(fetch).mock.calls.length;

test('a key that was made for an account signs its user in on a device without a session', async () => {
  signIn();
  await restoreKeyManager.ensure('ana@example.org');
  const requests = countRequests();
  await restoreKeyManager.ensure('ana@example.org');
  expect(countRequests()).toBe(requests);

  texts.clear();
  expect(await restoreKeyManager.signIn()).toMatchObject({ user: { email: 'ana@example.org' } });
  expect(await restoreKeyManager.signIn()).toBeNull(); // once for each device
});

test.each([
  ['no key', 'none', 1],
  ['no credential store', 'unavailable', 1],
  ['a store that fails', 'failed', 3],
])('with %s (%s), a restore is tried %i times', async (_, status, times) => {
  vault = { status };
  const find = vi.fn(async () => vault);
  setHost({ kind: 'android', restoreKeys: { create: find, find, clear } });
  for (let start = 0; start < 5; start++) await restoreKeyManager.signIn();
  expect(find).toHaveBeenCalledTimes(times);
});

test('a service that is busy is asked again at the next start; one that refuses the key is not', async () => {
  vi.mocked(fetch).mockImplementation(async (address) =>
    String(address).endsWith('options') ? Response.json({ options: {} }) : Response.json({}, { status: 500 }),
  );
  await restoreKeyManager.signIn();
  vi.mocked(fetch).mockImplementation(service.fetch);
  const requests = countRequests();
  expect(await restoreKeyManager.signIn()).toBeNull();
  expect(countRequests()).toBe(requests + 2);
  expect(clear).toHaveBeenCalledOnce();
  await restoreKeyManager.signIn();
  expect(countRequests()).toBe(requests + 2);
});

test('a device that could make no key tries again after a day', async () => {
  signIn();
  vault = { status: 'failed' };
  await restoreKeyManager.ensure('ana@example.org');
  vault = { status: 'key', responseJson: 'credential' };
  const requests = countRequests();
  await restoreKeyManager.ensure('ana@example.org');
  expect(countRequests()).toBe(requests);
  vi.advanceTimersByTime(day);
  await restoreKeyManager.ensure('ana@example.org');
  expect(countRequests()).toBe(requests + 2);
});
