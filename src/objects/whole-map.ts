/** Questions about the whole map, which a team and the user's other devices share. */
import { translateText } from '../core/i18n/translation';
import { wait } from '../core/timing';
import { type DialogOptions, qConfirm, showModalDialog } from '../ui/dialogs';
import { accountWarning, teamWarning, untilPulled } from './store/item-hooks';

/** The question, and who else's map a "yes" changes. */
export const withWarnings = (question: string): string =>
  [question, teamWarning(), accountWarning()].filter(Boolean).join('\n');

/**
 * Asks before all items are replaced or removed. True when the items here are those of the account: of what is still on
 * its way, one half would be deleted on all devices, and the other half would come into the new map.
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
    const message = translateText('Items from your other devices are still arriving. They will be deleted, too.');
    await showModalDialog({ kind: 'alert', message, okLabel: translateText('Cancel'), signal: come.signal });
  }
  return come.signal.aborted;
}
