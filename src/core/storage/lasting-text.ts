/**
 * Small texts in local storage that the user can't get again. The browser writes local storage to the disk only after a
 * while, and one that is killed has lost the last minutes of it. So each text has a copy in a database, and at the next
 * start the newer of both holds.
 */
import { attempt } from '../error-log';
import { moduleState } from '../module-state';
import { partingStore } from './key-value-store';
import { readLocalText, writeLocalText } from './local-text';

type Copy = { text: string | null; time: number };

const prefix = 'quarlith_text.';
const state = moduleState(() => ({ restored: undefined as Promise<void> | undefined }));

const timeOf = (key: string): number => Number(readLocalText(prefix + key)) || 0;

/** Tells whether the text was stored. Null removes it. */
export function writeLastingText(key: string, text: string | null): boolean {
  const time = Math.max(Date.now(), timeOf(key) + 1); // also when the clock was set back
  if (!writeLocalText(key, text)) return false;
  writeLocalText(prefix + key, String(time));
  const copy: Copy = { text, time };
  void attempt('copy-text', () => partingStore.setItem(prefix + key, copy));
  return true;
}

async function restore(): Promise<void> {
  const keys = (await partingStore.keys()).filter((key) => key.startsWith(prefix));
  const copies = await Promise.all(keys.map((key) => partingStore.getItem<Copy>(key)));
  for (const [index, copy] of copies.entries()) {
    const key = keys[index].slice(prefix.length);
    if (!copy || !(copy.time > timeOf(key))) continue;
    if (writeLocalText(key, copy.text)) writeLocalText(prefix + key, String(copy.time));
  }
}

/** Once for each page, before such a text is first read. */
export function restoreLastingTexts(): Promise<void> {
  state.restored ??= attempt('restore-texts', restore);
  return state.restored;
}
