/** A tap on items of the map. */

import { translateText } from '../../core/i18n/translation';
import { showChooser } from '../../ui/dialogs';
import { openObjectEditor } from '../editor/edit-dialog';
import type { MapObject } from '../store/map-object';
import { isPointKind, objectPickerEntry } from '../store/object-kinds';
import { findObject } from '../store/object-store';
import { openMarkerDetail } from './marker-detail';

const mostChoices = 8;

/** Opens the item, or lets the user choose among several. False when none of the ids is an item. */
export function openClickedItems(ids: string[]): boolean {
  const items = ids.map(findObject).filter((item) => item !== undefined);
  if (items.length === 1) openItem(items[0]);
  else if (items.length > 1) void chooseItem(items);
  return items.length > 0;
}

function openItem(item: MapObject): void {
  if (isPointKind(item.type)) openMarkerDetail(item);
  else openObjectEditor({ ...item });
}

async function chooseItem(items: MapObject[]): Promise<void> {
  const id = await showChooser({
    title: translateText('{found} objects here', { found: items.length }),
    subtitle: translateText('Choose the one you meant'),
    options: items.slice(0, mostChoices).map(objectPickerEntry),
  });
  const chosen = id === null ? undefined : findObject(id); // it may be gone by now
  if (chosen) openItem(chosen);
}
