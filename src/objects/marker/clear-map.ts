/** Empties the map. */

import { translateText } from '../../core/i18n/translation';
import { qConfirm } from '../../ui/dialogs';
import { closePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { removeObjects } from '../store/deletion';
import { teamWarning } from '../store/item-hooks';
import { mapObjects } from '../store/object-store';

/** Folders and search periods stay. */
export async function confirmClearMap(): Promise<void> {
  const question = translateText('Clear all map objects from the current map? This cannot be undone.');
  const message = [question, teamWarning()].filter(Boolean).join('\n');
  const label = translateText('Clear map');
  const isSure = await qConfirm(message, { title: label, okLabel: label, danger: true });
  closePanel('drawer');
  if (isSure && (await removeObjects([...mapObjects()]))) showToast(translateText('Map cleared'));
}
