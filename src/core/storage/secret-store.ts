/**
 * Keys, tokens and passwords. Local storage holds them encrypted, with a key that the browser keeps and never gives out;
 * `loadSecrets` decrypts them once, so that reading one waits for nothing. A secret that can't be decrypted any more
 * counts as missing.
 */
import { recordError } from '../error-log';
import { moduleState } from '../module-state';
import { kvStore } from './key-value-store';
import { restoreLastingTexts, writeLastingText } from './lasting-text';
import { readLocalText } from './local-text';

const cipher = 'AES-GCM';
const mark = 'sealed:';
const saltLength = 12;

const keyStore = kvStore.createInstance({ name: 'quarlith-secrets', storeName: 'keys' });

const state = moduleState(() => ({
  values: new Map<string, string>(),
  key: undefined as Promise<CryptoKey> | undefined,
}));

async function openKey(): Promise<CryptoKey> {
  const stored = await keyStore.getItem<CryptoKey>('local');
  if (stored) return stored;
  const fresh = await crypto.subtle.generateKey({ name: cipher, length: 256 }, false, ['encrypt', 'decrypt']);
  // Another page may have been quicker.
  return keyStore.updateItem<CryptoKey>('local', (other) => other ?? fresh);
}

function cryptoKey(): Promise<CryptoKey> {
  state.key ??= openKey().catch((error) => {
    state.key = undefined;
    throw error;
  });
  return state.key;
}

/** Null where the browser can't encrypt, as on a page without a secure connection. */
async function seal(text: string): Promise<string | null> {
  if (!globalThis.crypto?.subtle) return null;
  try {
    const iv = crypto.getRandomValues(new Uint8Array(saltLength));
    const sealed = await crypto.subtle.encrypt({ name: cipher, iv }, await cryptoKey(), new TextEncoder().encode(text));
    const bytes = [...iv, ...new Uint8Array(sealed)];
    return mark + btoa(bytes.map((byte) => String.fromCharCode(byte)).join(''));
  } catch (error) {
    recordError(error, 'secret-store');
    return null;
  }
}

async function unseal(text: string): Promise<string> {
  try {
    const bytes = Uint8Array.from(atob(text.slice(mark.length)), (letter) => letter.charCodeAt(0));
    const iv = bytes.subarray(0, saltLength);
    const opened = await crypto.subtle.decrypt({ name: cipher, iv }, await cryptoKey(), bytes.subarray(saltLength));
    return new TextDecoder().decode(opened);
  } catch (error) {
    recordError(error, 'secret-store', 'warn');
    return '';
  }
}

async function loadSecret(name: string): Promise<void> {
  const stored = readLocalText(name);
  if (!stored) return;
  const isSealed = stored.startsWith(mark);
  const value = isSealed ? await unseal(stored) : stored;
  if (state.values.has(name)) return; // saved anew meanwhile
  state.values.set(name, value);
  if (isSealed) return;
  // Older versions stored plain text. Where it can't be encrypted it stays, or the secret would be lost.
  const sealed = await seal(value);
  if (sealed && readLocalText(name) === stored) writeLastingText(name, sealed);
}

export async function loadSecrets(names: readonly string[]): Promise<void> {
  await restoreLastingTexts();
  await Promise.all(names.map(loadSecret));
}

/** Empty when there is none, and until `loadSecrets` has read it. */
export const readSecret = (name: string): string => state.values.get(name) ?? '';

/**
 * An empty value removes the secret. False when the device can't keep the value safely: it then holds until the page is
 * closed, and the user should be told.
 */
export async function saveSecret(name: string, value: string): Promise<boolean> {
  state.values.set(name, value);
  if (!value) return writeLastingText(name, null);
  const sealed = await seal(value);
  if (readSecret(name) !== value) return true; // replaced or removed meanwhile
  if (sealed && writeLastingText(name, sealed)) return true;
  writeLastingText(name, null); // or the value it replaces would be back at the next start
  return false;
}
