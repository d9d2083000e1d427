/** Asks for a provider's key, tries it out and saves it. */

import { translateText } from '../../core/i18n/translation';
import { isOnline } from '../../core/network';
import { services } from '../../core/services';
import { qConfirm, qPrompt } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { checkProviderKey } from './key-check';
import { keyNotes } from './key-notes';
import { renderMapKeyRows } from './key-rows';
import { getProviderKey, loadProviderKeys, setProviderKey } from './provider-keys';
import { getKeyProvider, keyedBasemaps, type MapKeyProvider } from './provider-table';

/** Where the provider gives keys. */
const keyPage = ({ id }: MapKeyProvider): string => services[`${id}KeyPage`];

function describeKey(provider: MapKeyProvider): string {
  const { id, name, keyName } = provider;
  // The inner `provider` is the id in the basemap's row and hides the parameter of the same name,
  // hence the comparison with `id`. For 'os' this leaves the three OS labels.
  const maps = [...keyedBasemaps.values()].filter(({ provider }) => provider === id).map(({ label }) => label);
  return [
    `${maps.join(', ')} load with your own ${name} ${keyName}. It is stored only on this device and sent only to ${name}.`,
    keyNotes[id],
    `Get one at ${keyPage(provider)}`,
    'Leave it empty and press Save to remove a saved key.',
  ].join('\n\n');
}

/** True when a key was saved. */
export async function promptMapKey(id: string): Promise<boolean> {
  // An unknown id ends here, before any dialog opens.
  const provider = getKeyProvider(id);
  if (!provider) return false;
  // The field below starts with the saved key. If the keys weren't loaded yet, it could start
  // empty, and pressing Save would then remove a key the user never saw.
  await loadProviderKeys();
  const { name, keyName } = provider;
  const title = `${name} ${keyName}`;
  const answer = await qPrompt(describeKey(provider), {
    title,
    link: keyPage(provider),
    inputType: 'password',
    defaultValue: getProviderKey(id),
    placeholder: translateText('Paste your {keyName}', { keyName }),
    okLabel: translateText('Save'),
  });
  // Null means that the dialog was dismissed and changes nothing; an empty answer is a different
  // case and removes the key.
  if (answer === null) return false;
  const key = answer.trim();
  if (!key) {
    await setProviderKey(provider.id, '');
    void renderMapKeyRows();
    showToast(translateText('{name} key removed', { name }));
    // A key was removed, none was saved, so the answer is false here too.
    return false;
  }
  // This comes after the removal, which needs no network. A new key can't be tried out offline, so
  // the old one stays.
  if (!isOnline()) {
    showToast(translateText('Connect to the internet to check the {name} key', { name }), { type: 'warn' });
    return false;
  }
  // A problem doesn't forbid saving: the user may insist. Without one, the second dialog is
  // skipped.
  const problem = await checkProviderKey(id, key);
  if (problem && !(await confirmFaultyKey(problem, title))) return false;
  await saveKey(provider, key);
  return true;
}

const confirmFaultyKey = (problem: string, title: string): Promise<boolean> =>
  qConfirm(translateText('{problem}\n\nSave the key anyway?', { problem }), {
    title,
    okLabel: translateText('Save anyway'),
    cancelLabel: translateText('Close'),
  });

async function saveKey({ id, name }: MapKeyProvider, key: string): Promise<void> {
  // False isn't a failure: the key is in use, but only until the page is closed. That is why
  // promptMapKey returns true either way and only the message differs.
  const isKept = await setProviderKey(id, key);
  void renderMapKeyRows();
  if (isKept) showToast(translateText('{name} key saved', { name }));
  else {
    const text = translateText('The {name} key works until you close the app: it cannot be stored safely here', {
      name,
    });
    showToast(text, { type: 'warn', duration: 9000 });
  }
}
