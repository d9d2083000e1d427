/** Folders group map items on this device: other devices and members of the team don't see them change. */
import { changeItems, commitChange, writeItems } from './local-changes';
import { isSameId, type MapFolder, type MapObject } from './map-object';
import { findFolder, findObject, makeId, mapObjects, objectFolders, replaceFolders } from './object-store';

export function createFolder(name?: string): MapFolder {
  const folder = { id: makeId(), name: name || 'New Folder', visible: true };
  replaceFolders([...objectFolders(), folder]);
  void commitChange();
  return folder;
}

export const folderItems = (folderId: unknown): MapObject[] =>
  mapObjects().filter((item) => isSameId(item.folderId, folderId));

/** The folder's items stay on the map, in no folder. */
export function removeFolder(folderId: unknown): void {
  const changed = writeItems(folderItems(folderId), { folderId: null });
  replaceFolders(objectFolders().filter(({ id }) => !isSameId(id, folderId)));
  void commitChange({ changed, isOwn: true });
}

/** Shows or hides the folder with all its items. */
export function toggleFolderVisibility(folderId: unknown): void {
  const folder = findFolder(folderId);
  if (!folder) return;
  folder.visible = !folder.visible;
  void commitChange({ changed: writeItems(folderItems(folderId), { visible: folder.visible }), isOwn: true });
}

/** An empty folder id takes the item out of its folder. */
export function assignToFolder(itemId: unknown, folderId: unknown): void {
  const item = findObject(itemId);
  if (!item) return;
  changeItems([item], { folderId: findFolder(folderId)?.id ?? null }, { isOwn: true });
}
