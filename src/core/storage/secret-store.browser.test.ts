import { expect, test, vi } from 'vitest';
import { resetModuleState } from '../module-state';
import { kvStore } from './key-value-store';
import { loadSecrets, readSecret, saveSecret } from './secret-store';

const name = 'quarl-test-key';

/** As after closing the page. */
async function startAgain(): Promise<string> {
  resetModuleState();
  await loadSecrets([name]);
  return readSecret(name);
}

test('a secret outlives the page, and its text is not in the storage', async () => {
  expect(await saveSecret(name, 'geheim ✓')).toBe(true);
  expect(readSecret(name)).toBe('geheim ✓');
  expect(localStorage.getItem(name)).toMatch(/^sealed:[\w+/=]+$/);
  expect(await startAgain()).toBe('geheim ✓');
  await saveSecret(name, '');
  expect(localStorage.getItem(name)).toBeNull();
  expect(await startAgain()).toBe('');
});

test('a plain text of an older version is read and encrypted', async () => {
  localStorage.setItem(name, 'plain');
  expect(await startAgain()).toBe('plain');
  expect(localStorage.getItem(name)).toMatch(/^sealed:/);
  expect(await startAgain()).toBe('plain');
});

test('of several changes at once the last one holds', async () => {
  await Promise.all(['first', 'second', ''].map((value) => saveSecret(name, value)));
  expect(await startAgain()).toBe('');
});

test('a secret whose encryption key is lost counts as missing, and a new one can be saved', async () => {
  await saveSecret(name, 'lost');
  await kvStore.createInstance({ name: 'quarlith-secrets', storeName: 'keys' }).clear();
  expect(await startAgain()).toBe('');
  await saveSecret(name, 'new');
  expect(await startAgain()).toBe('new');
});

test('where nothing can be encrypted, a new secret holds until the page is closed and an old plain one stays', async () => {
  vi.stubGlobal('crypto', {});
  localStorage.setItem(name, 'plain');
  expect(await startAgain()).toBe('plain');
  expect(localStorage.getItem(name)).toBe('plain');
  expect(await saveSecret(name, 'new')).toBe(false);
  expect(readSecret(name)).toBe('new');
  expect(localStorage.getItem(name)).toBeNull();
});
