/** Empties the map. */

import { translateText } from '../../core/i18n/translation';
import { closePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { removeObjects } from '../store/deletion';
import { mapObjects } from '../store/object-store';
import { confirmForWholeMap } from '../whole-map';

/** Folders and search periods stay. */
export async function confirmClearMap(): Promise<void> {
  const question = translateText('Clear all map objects from the current map? This cannot be undone.');
  const label = translateText('Clear map');
  const isSure = await confirmForWholeMap(question, { title: label, okLabel: label, danger: true });
  // The drawer closes whatever the answer was.
  closePanel('drawer');
  // A copy of the list is passed, so that the removal doesn't walk through an array that may
  // shrink meanwhile. The message waits for removeObjects to report success.
  if (isSure && (await removeObjects([...mapObjects()]))) showToast(translateText('Map cleared'));
}
