/** Ctrl+S: asks for the map's name and saves it among the saved maps. */
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { qPrompt } from '../../ui/dialogs';
import { runPageAction } from '../../ui/page-actions';

export async function saveMapAs(): Promise<void> {
  const field = document.getElementById('mapTitle') as HTMLInputElement | null;
  const name = field?.value.trim() || 'Untitled Map';
  const answer = await qPrompt(translateText('Save this map as'), {
    title: translateText('Save Map'),
    okLabel: translateText('Save Map'),
    defaultValue: name,
  }).catch((error) => {
    // A prompt that fails doesn't stop the save: the map goes on under the name it already had.
    // Cancelling gives null and does stop it.
    recordError(error, 'save-map-name');
    return name;
  });
  if (answer === null) return;
  if (field) {
    // An answer of blanks keeps the earlier name.
    field.value = answer.trim() || name;
    // Setting a value from code fires no events, so both are sent by hand for whatever listens to
    // the field. This happens before the save runs.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new Event('change', { bubbles: true }));
  }
  await runPageAction('persistMapFromDrawer');
}
