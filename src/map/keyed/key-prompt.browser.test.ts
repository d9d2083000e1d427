/*
 * Drives promptMapKey through its dialogs as a user would, starting each time from a saved
 * Ordnance Survey key 'old'. A test starts the prompt without awaiting it, answers the dialogs,
 * and only then awaits the result and compares the stored key. Awaiting the prompt first would
 * hang, since nothing would answer it. Where a key gets checked, fetch is replaced, so the reply
 * is the test's own.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { promptMapKey } from './key-prompt';
import { renderMapKeyRows } from './key-rows';
import { getProviderKey, setProviderKey } from './provider-keys';

/**
 * The prompt opens only after the stored keys are loaded, so the field is polled for.
 */
async function answerPrompt(text: string): Promise<void> {
  const field = await eventually(() => {
    const input = document.querySelector<HTMLInputElement>('#qDlgBackdrop.open input');
    if (!input) throw new Error('no prompt yet');
    return input;
  });
  // Each test that answers the prompt thereby also checks that the field hides its text and starts
  // with the saved key.
  expect([field.type, field.value]).toEqual(['password', 'old']);
  field.value = text;
  await answerDialog('ok');
}

beforeEach(async () => {
  document.body.replaceChildren(Object.assign(document.createElement('div'), { id: 'mapKeyRows' }));
  await setProviderKey('os', 'old');
  await renderMapKeyRows();
});

/**
 * Ordnance Survey stands last in mapKeyProviders, so the last row is its row. The markup's line
 * breaks are folded into single spaces.
 */
const osRow = () => document.querySelector('#mapKeyRows > :last-child')?.textContent?.replace(/\s+/g, ' ').trim();

test('a key that works is saved', async () => {
  vi.stubGlobal('fetch', async () => new Response('tile'));
  const saved = promptMapKey('os');
  const page = await eventually(
    () => document.querySelector<HTMLAnchorElement>('#qDlgBackdrop.open a') ?? Promise.reject(),
  );
  expect([page.href, page.textContent]).toEqual(['https://osdatahub.os.uk/', 'https://osdatahub.os.uk']);
  await answerPrompt(' new ');
  expect(await saved).toBe(true);
  expect(getProviderKey('os')).toBe('new');
});

test.each([
  ['ok', true, 'new'],
  ['cancel', false, 'old'],
])('a refused key is saved only when the user insists: %s', async (button, isSaved, key) => {
  vi.stubGlobal('fetch', async () => new Response(null, { status: 401 }));
  const saved = promptMapKey('os');
  await answerPrompt('new');
  await answerDialog(button, '(HTTP 401).');
  expect(await saved).toBe(isSaved);
  expect(getProviderKey('os')).toBe(key);
});

test('blanks remove the key', async () => {
  expect(osRow()).toBe('Ordnance Survey API key 3 maps · key saved on this device Change');
  const saved = promptMapKey('os');
  await answerPrompt('  ');
  expect(await saved).toBe(false);
  expect(getProviderKey('os')).toBe('');
  // The prompt doesn't wait for the rows to be redrawn, so the new text may come a little later.
  await eventually(() => expect(osRow()).toBe('Ordnance Survey API key 3 maps · no key Set key'));
});

test('offline the old key stays and the user is told', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const saved = promptMapKey('os');
  await answerPrompt('new');
  expect(await saved).toBe(false);
  expect(getProviderKey('os')).toBe('old');
  const banner = document.getElementById('qStatusBanner');
  expect(banner?.textContent).toBe('Connect to the internet to check the Ordnance Survey key');
});
