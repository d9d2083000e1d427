/**
 * Whose account this device is used with, also after the session has run out and before it has been read: until somebody
 * signs out or another user signs in, what is deleted here was deleted by them.
 */
import { moduleState } from '../../core/module-state';
import { writeLastingText } from '../../core/storage/lasting-text';
import { readLocalText } from '../../core/storage/local-text';

const userKey = 'quarlith_device_user';
const state = moduleState(() => ({ user: undefined as string | null | undefined }));

/** Empty while nobody is signed in. Null while that isn't known, as in a deployment without an account service. */
export function deviceUser(): string | null {
  if (state.user === undefined) state.user = readLocalText(userKey);
  return state.user;
}

/** Whoever isn't remembered uses it until the page is closed. */
export function setDeviceUser(user: string, isRemembered = true): void {
  state.user = user;
  const text = isRemembered ? user : '';
  if (readLocalText(userKey) !== text) writeLastingText(userKey, text);
}
