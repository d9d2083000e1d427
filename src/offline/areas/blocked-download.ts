/** Says why a basemap can't be saved, and offers to choose another one. */

import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { openLayersPanel } from '../../map/picker/layers-panel';
import { endAreaSelection } from '../../objects/store/item-hooks';
import { qConfirm } from '../../ui/dialogs';
import { closePanel } from '../../ui/sheets';

const importAdvice = 'You can also import a .pmtiles or .mbtiles archive from Settings ▸ Map Data.';

/**
 * Gives no answer about the choice: the callers abandon their download either way, and a new
 * basemap means starting again.
 */
export async function showDownloadBlockedDialog(reason: string): Promise<void> {
  recordError(reason, 'download-blocked-base', 'warn');
  const wantsOther = await qConfirm(`${reason}\n\n${importAdvice}`, {
    title: translateText('This basemap cannot be saved offline'),
    okLabel: translateText('Choose a basemap'),
    cancelLabel: translateText('Close'),
  });
  if (!wantsOther) return;
  // Goes through the hook because area-selection.ts imports this module, and a direct call would
  // make the imports circular. The box is gone before the layers panel opens.
  endAreaSelection();
  for (const panel of ['regionDownloadModal', 'settingsModal']) closePanel(panel); // they would cover the next one
  openLayersPanel();
}
