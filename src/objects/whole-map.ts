/** Questions about the whole map, which a team and the user's other devices share. */
import { translateText } from '../core/i18n/translation';
import { wait } from '../core/timing';
import { type DialogOptions, qConfirm, showModalDialog } from '../ui/dialogs';
import { accountWarning, teamWarning, untilPulled } from './store/item-hooks';

/** The question, and whose maps a "yes" changes as well. */
export const withWarnings = (question: string): string =>
  [question, teamWarning(), accountWarning()].filter(Boolean).join('\n');

/**
 * Asks before all items are replaced or removed. After a "yes" it waits for those that are on their way here: they would
 * come into the new map.
 */
export const confirmForWholeMap = async (question: string, options: DialogOptions): Promise<boolean> =>
  (await qConfirm(withWarnings(question), options)) && waitForItems();

/** Milliseconds before the user is told what this waits for, and can stop it. */
const patience = 500;

/** False when the user gives up. */
async function waitForItems(): Promise<boolean> {
  const come = new AbortController();
  const coming = untilPulled().finally(() => come.abort());
  await Promise.race([coming, wait(patience)]);
  if (!come.signal.aborted) {
    const message = translateText('Getting the latest items from your other devices. They will be deleted, too.');
    await showModalDialog({ kind: 'alert', message, okLabel: translateText('Cancel'), signal: come.signal });
  }
  return come.signal.aborted;
}
