import { expect, test, vi } from 'vitest';
import { askToKeepData } from './data-notice';
import { showToast } from './toasts';

test('the one advice to install the app outlives the message that the first track is saved', async () => {
  vi.spyOn(navigator.storage, 'persisted').mockResolvedValue(false);
  vi.spyOn(navigator.storage, 'persist').mockResolvedValue(false);
  const asked = askToKeepData();
  await new Promise((resolve) => setTimeout(resolve, 50));
  showToast('"Track" saved', { type: 'warn', duration: 2500 });
  await asked;
  expect(document.getElementById('qStatusBanner')?.textContent).toMatch(/^This browser may delete your maps/);
});
