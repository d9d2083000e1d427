/** Small texts in the browser's local storage, which may be full or forbidden. */

export function readLocalText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null; // Forbidden counts as empty.
  }
}

/** Tells whether the text was stored. Null removes it. */
export function writeLocalText(key: string, text: string | null): boolean {
  try {
    if (text === null) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export function localKeys(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(prefix));
  } catch {
    return [];
  }
}
