/** What the list of map items shows: the items that pass the filter, in their groups. */
import { foldText } from '../../core/i18n/search-text';
import type { MapFolder, MapObject, SearchPeriod } from '../store/map-object';
import { mapObjects, objectFolders, opPeriods } from '../store/object-store';

type ItemGroup = 'period' | 'clues' | 'folder';

export type ListEntry =
  /** Says how to make the first item. */
  | { kind: 'no-items' }
  /** The first one has the title of them all. */
  | { kind: 'period'; period: SearchPeriod; count: number; isFirst: boolean }
  | { kind: 'clues-title'; count: number }
  | { kind: 'folder'; folder: MapFolder; count: number }
  /** An item in no folder has no group. */
  | { kind: 'item'; item: MapObject; group?: ItemGroup }
  | { kind: 'new-folder' };

/** Notes can be long: they are prepared once, not for each letter that is typed. */
const searchTexts = new WeakMap<MapObject, { name: unknown; desc: unknown; text: string }>();

function searchText(item: MapObject): string {
  const { name, desc } = item;
  const known = searchTexts.get(item);
  if (known && known.name === name && known.desc === desc) return known.text;
  const text = foldText(`${name ?? ''}\n${desc ?? ''}`);
  searchTexts.set(item, { name, desc, text });
  return text;
}

/** `wanted` has been folded. */
const passes = (item: MapObject, wanted: string): boolean => !wanted || searchText(item).includes(wanted);

export function filterItems(filter: string): MapObject[] {
  const wanted = foldText(filter);
  return mapObjects().filter((item) => passes(item, wanted));
}

/** `count` is the number of its items, `items` are those that are listed in it. */
type Group<Record> = { record: Record; items: MapObject[]; count: number };
const groupById = <Record extends { id: unknown }>(records: readonly Record[]): Map<string, Group<Record>> =>
  new Map(records.map((record) => [String(record.id), { record, items: [], count: 0 }]));

/**
 * Empty when nothing passes the filter. A clue of a search period is listed with the period and with the clues. Without
 * a filter, folders and periods that hold nothing are listed too, so that a new one is seen and an old one can go.
 */
export function listEntries(filter: string): ListEntry[] {
  const wanted = foldText(filter);
  const periods = groupById(opPeriods());
  const folders = groupById(objectFolders());
  const clues: MapObject[] = [];
  const unfiled: MapObject[] = [];
  let hasMatch = !filter;
  for (const item of mapObjects()) {
    const period = periods.get(String(item.sar?.OpPeriod || ''));
    const folder = folders.get(String(item.folderId ?? ''));
    if (period) period.count++;
    if (folder) folder.count++;
    if (!passes(item, wanted)) continue;
    hasMatch = true;
    period?.items.push(item);
    if (item.type === 'clue') clues.push(item);
    else if (!period) (folder?.items ?? unfiled).push(item);
  }
  if (!hasMatch) return [];

  const entries: ListEntry[] = mapObjects().length === 0 ? [{ kind: 'no-items' }] : [];
  if (entries.length > 0 && periods.size + folders.size === 0) return entries;
  const addItems = (items: readonly MapObject[], group?: ItemGroup): void => {
    for (const item of items) entries.push({ kind: 'item', item, group });
  };
  const [firstPeriod] = periods.values();
  for (const period of periods.values()) {
    const { record, items, count } = period;
    entries.push({ kind: 'period', period: record, count, isFirst: period === firstPeriod });
    addItems(items, 'period');
  }
  if (clues.length > 0) entries.push({ kind: 'clues-title', count: clues.length });
  addItems(clues, 'clues');
  for (const { record, items, count } of folders.values()) {
    if (items.length === 0 && (filter || count > 0)) continue;
    entries.push({ kind: 'folder', folder: record, count: items.length });
    addItems(items, 'folder');
  }
  addItems(unfiled);
  if (!filter) entries.push({ kind: 'new-folder' });
  return entries;
}

/** Tells the entries apart, also after the list has changed. */
export function entryKey(entry: ListEntry): string {
  switch (entry.kind) {
    case 'period':
      return `period ${entry.period.id}`;
    case 'folder':
      return `folder ${entry.folder.id}`;
    case 'item':
      // The clue that is listed twice
      return `${entry.group === 'clues' ? 'clue' : 'item'} ${entry.item.id}`;
    default:
      return entry.kind;
  }
}
