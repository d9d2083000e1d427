import { expect, test } from 'vitest';
import { eventually } from '../../testing/eventually';
import { resetModuleState } from '../module-state';
import { partingStore } from './key-value-store';
import { restoreLastingTexts, writeLastingText } from './lasting-text';
import { readLocalText } from './local-text';

const key = 'quarlith_test_text';
const inDatabase = async () => (await partingStore.getItem<{ text: string }>(`quarlith_text.${key}`))?.text;

/** Puts local storage back to what it held before, as a killed browser does. */
async function killAfter(change: () => void): Promise<void> {
  const before = { ...localStorage };
  change();
  const written = readLocalText(key);
  await eventually(async () => expect(await inDatabase()).toBe(written));
  localStorage.clear();
  Object.assign(localStorage, before);
  resetModuleState();
}

test('a text and its removal outlive a browser that is killed right after', async () => {
  await killAfter(() => writeLastingText(key, 'first'));
  expect(readLocalText(key)).toBeNull();
  await restoreLastingTexts();
  expect(readLocalText(key)).toBe('first');

  await killAfter(() => writeLastingText(key, null));
  await restoreLastingTexts();
  expect(readLocalText(key)).toBeNull();
});

test('an older copy replaces nothing', async () => {
  await killAfter(() => writeLastingText(key, 'old'));
  writeLastingText(key, 'new'); // before the copies are read
  await restoreLastingTexts();
  expect(readLocalText(key)).toBe('new');
});
