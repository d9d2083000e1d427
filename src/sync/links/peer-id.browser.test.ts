import { expect, test } from 'vitest';
import { resetModuleState } from '../../core/module-state';
import { getOwnPeerId, hasDeviceName, settleOwnPeerId } from './peer-id';

test('a tab that was hidden for long keeps the name of the device', async () => {
  await settleOwnPeerId();
  const id = getOwnPeerId();
  expect([localStorage.getItem('quarlith_local_id'), hasDeviceName()]).toEqual([id, true]);
  localStorage.removeItem('quarlith_local_id_claim'); // no longer renewed
  resetModuleState(); // as another tab begins; the lock of the first stays
  await settleOwnPeerId();
  expect(getOwnPeerId()).not.toBe(id);
  expect(hasDeviceName()).toBe(false);
});
