import { expect, test, vi } from 'vitest';
import { clearUnsaved, markUnsaved, showUnsavedMark } from '../core/storage/unsaved';
import { answerDialog } from '../testing/dialogs';
import { eventually } from '../testing/eventually';
import { qConfirm } from './dialogs';
import { addPageActions } from './page-actions';
import { drawUnsavedMark } from './unsaved-mark';

test('the mark stays until everything is saved, tells why, and lets the user try again', async () => {
  addPageActions({ qConfirm });
  showUnsavedMark.connect(drawUnsavedMark);
  const retry = vi.fn();
  markUnsaved('items', 'The items are not saved', retry);
  markUnsaved('settings', 'The settings are not saved', vi.fn());
  clearUnsaved('settings');
  const mark = document.getElementById('qUnsavedMark');
  mark?.click();
  await answerDialog('ok', 'The items are not saved');
  await eventually(() => expect(retry).toHaveBeenCalledOnce());
  clearUnsaved('items');
  expect(mark?.isConnected).toBe(false);
});
