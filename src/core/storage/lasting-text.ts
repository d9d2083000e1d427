/**
 * Small texts in local storage that the user can't get again. Each has a copy beside its entry in the journal's database,
 * since a killed browser has lost the last minutes of local storage: at the next start the newer of both holds.
 */
import { attempt } from '../error-log';
import { moduleState } from '../module-state';
import { readTwice, writeTwice } from './journal';
import { readLocalText, writeLocalText } from './local-text';

type Copy = { text: string | null; time: number };

const prefix = 'quarlith_text.';
const state = moduleState(() => ({ restored: undefined as Promise<void> | undefined }));

const timeOf = (key: string): number => Number(readLocalText(prefix + key)) || 0;

/** Tells whether the text was stored. Null removes it. */
export function writeLastingText(key: string, text: string | null): boolean {
  const time = Math.max(Date.now(), timeOf(key) + 1); // also when the clock was set back
  if (!writeLocalText(key, text)) return false;
  const record: Copy = { text, time };
  void attempt('copy-text', () => writeTwice({ key: prefix + key, text: String(time), record }).stored);
  return true;
}

async function restore(): Promise<void> {
  for (const { key, text: known, record } of await readTwice(prefix)) {
    const copy = record as Copy | null;
    const name = key.slice(prefix.length);
    if (!copy || !(copy.time > (Number(known) || 0))) continue;
    if (writeLocalText(name, copy.text)) writeLocalText(key, String(copy.time));
  }
}

/** Once for each page, before such a text is first read. */
export function restoreLastingTexts(): Promise<void> {
  state.restored ??= attempt('restore-texts', restore);
  return state.restored;
}
