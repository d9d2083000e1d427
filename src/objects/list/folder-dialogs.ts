/** What the user is asked about folders. */

import { translatePlural, translateText } from '../../core/i18n/translation';
import { qConfirm, qPrompt, showSelectDialog } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { assignToFolder, createFolder, folderItems, removeFolder } from '../store/folders';
import { findFolder, findObject, objectFolders } from '../store/object-store';

/** Empty when cancelled. */
async function askFolderName(): Promise<string> {
  const name = await qPrompt(translateText('Name your new folder'), {
    title: translateText('New Folder'),
    placeholder: translateText('e.g. Trailheads'),
    okLabel: translateText('Create'),
  });
  // A name of nothing but spaces becomes empty too, so both callers treat it like a cancelled
  // prompt.
  return name?.trim() ?? '';
}

export async function promptCreateFolder(): Promise<void> {
  const name = await askFolderName();
  if (!name) return;
  createFolder(name);
  showToast(translateText('Folder created'), { type: 'success' });
}

export async function deleteFolderById(id: unknown): Promise<void> {
  // A folder that isn't found, or has no name, is called “folder” in the question.
  const name = findFolder(id)?.name || translateText('folder');
  // Counted before the question is asked, because the number decides its wording: none, one or
  // several items.
  const n = folderItems(id).length;
  const question =
    n === 0
      ? `Delete the folder “${name}”?`
      : translatePlural(
          'Delete the folder “{name}”? The {n} item inside is kept and moved out of the folder.',
          'Delete the folder “{name}”? The {n} items inside are kept and moved out of the folder.',
          n,
          { name },
        );
  const isSure = await qConfirm(question, {
    title: translateText('Delete folder'),
    okLabel: translateText('Delete folder'),
    danger: true,
  });
  // Nothing changes before this point, so a refusal leaves the folder and its items as they were.
  if (isSure) removeFolder(id);
}

/**
 * Stands in the select's values next to the folder ids, so it must differ from all of them: the
 * choice is compared with it before it is used as an id.
 */
const newFolder = '__new';

export async function _qMoveToFolderUI(itemId: unknown): Promise<void> {
  const choice = await showSelectDialog(
    translateText('Move to folder'),
    [
      { label: translateText('(None — unfiled)'), value: '' },
      ...objectFolders().map(({ id, name }) => ({ label: name, value: id })),
      { label: translateText('+ New folder…'), value: newFolder },
    ],
    findObject(itemId)?.folderId ?? '',
  );
  // Only `undefined` means cancelled. The empty string is a real choice, “None”, and a plain test
  // for falsy values would drop it.
  if (choice === undefined) return;
  if (choice !== newFolder) {
    // With the empty string the item leaves its folder, and the message below says so.
    assignToFolder(itemId, choice);
    const message = choice ? translateText('Moved to folder') : translateText('Removed from folder');
    showToast(message, { type: 'success' });
    return;
  }
  const name = await askFolderName();
  // Cancelling at the name leaves the item where it is and makes no folder.
  if (!name) return;
  // The folder has to exist first, since its new id is what the item is given.
  assignToFolder(itemId, createFolder(name).id);
  showToast(translateText('Moved to {name}', { name }), { type: 'success' });
}
