/** Empties the map. */
import { qConfirm } from '../../core/dialogs';
import { translateText } from '../../core/i18n/translation';
import { closePanel } from '../../core/sheets';
import { showToast } from '../../core/toasts';
import { removeObjects } from '../store/deletion';
import { mapObjects } from '../store/object-store';

/** Folders and search periods stay. */
export async function confirmClearMap(): Promise<void> {
  const question = translateText('Clear all map objects from the current map? This cannot be undone.');
  const label = translateText('Clear map');
  const isSure = await qConfirm(question, { title: label, okLabel: label, danger: true });
  closePanel('drawer');
  if (isSure && (await removeObjects([...mapObjects()]))) showToast(translateText('Map cleared'));
}
