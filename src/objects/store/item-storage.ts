/**
 * How the map items lie in the device's storage. A save writes only what has changed since the last one: parts of a
 * hundred items as JSON text, and each photo by itself. `quarlith_v3` names the parts, in the order of the items.
 */
import { moduleState } from '../../core/module-state';
import { makeRandomId } from '../../core/random-id';
import { kvStore } from '../../core/storage/key-value-store';
import type { MapFolder, MapObject, SearchPeriod } from './map-object';
import { pickFields } from './object-fields';

export type ItemLists = {
  objects: readonly MapObject[];
  folders: readonly MapFolder[];
  periods: readonly SearchPeriod[];
};

const headKey = 'quarlith_v3';
const foldersKey = 'quarlith_folders';
const periodsKey = 'quarlith_opperiods';
const photoKey = (id: unknown): string => `${headKey}:photo:${id}`;

/** `revision` is another text after each save, so that a page notices the saves of another one. */
type Head = { revision: string; parts: string[]; photos: string[] };

const partSize = 100;
/** Milliseconds of work at a time, so that a save of thousands of items doesn't stop the page. */
const sliceTime = 8;

/** What is stored, as far as this page knows. */
type Stored = { head?: Head; texts: Map<string, unknown> };

const state = moduleState((): { stored: Stored } => ({ stored: { texts: new Map() } }));

/** Older versions stored lists as they are. */
const asList = <Entry>(stored: unknown): Entry[] => (Array.isArray(stored) ? stored.filter(Boolean) : []);
const parseList = <Entry>(stored: unknown): Entry[] => asList(typeof stored === 'string' ? JSON.parse(stored) : stored);

function listsOf({ head, texts }: Stored): ItemLists {
  const parts = head?.parts.map((key) => parseList<MapObject>(texts.get(key)));
  const objects = parts?.flat() ?? asList<MapObject>(texts.get(headKey));
  for (const item of head?.photos.length ? objects : []) {
    const photo = texts.get(photoKey(item.id));
    if (photo) item.photo = photo as string;
  }
  return { objects, folders: parseList(texts.get(foldersKey)), periods: parseList(texts.get(periodsKey)) };
}

/** What is stored now, and what this page had read or written before. */
export async function readItems(): Promise<{ known: ItemLists; stored: ItemLists }> {
  const stored = await kvStore.runStep(async (step): Promise<Stored> => {
    const head = await step.get<Head>(headKey);
    const keys = [foldersKey, periodsKey, ...(head?.revision ? [...head.parts, ...head.photos] : [headKey])];
    const texts = await Promise.all(keys.map((key) => step.get(key)));
    return { head: head?.revision ? head : undefined, texts: new Map(keys.map((key, index) => [key, texts[index]])) };
  });
  const lists = { known: listsOf(state.stored), stored: listsOf(stored) };
  state.stored = stored;
  return lists;
}

async function describe({ objects, folders, periods }: ItemLists): Promise<{ head: Head; texts: Map<string, string> }> {
  const texts = new Map([
    [foldersKey, JSON.stringify(folders)],
    [periodsKey, JSON.stringify(periods)],
  ]);
  const head: Head = { revision: makeRandomId(), parts: [], photos: [] };
  let sliceEnd = performance.now() + sliceTime;
  for (let start = 0; start < objects.length; start += partSize) {
    const records = objects.slice(start, start + partSize).map((item) => {
      const { photo, ...record } = pickFields(item, 'saved');
      if (photo) {
        head.photos.push(photoKey(item.id));
        texts.set(photoKey(item.id), photo);
      }
      return record;
    });
    head.parts.push(`${headKey}:${head.parts.length}`);
    texts.set(head.parts[head.parts.length - 1], JSON.stringify(records));
    // A page that is being closed has no later.
    if (performance.now() < sliceEnd || document.hidden) continue;
    await new Promise((resolve) => setTimeout(resolve));
    sliceEnd = performance.now() + sliceTime;
  }
  return { head, texts };
}

/**
 * `outdated` when another page has saved since this one last read or wrote: nothing is written, and its items must be
 * read first.
 */
export async function writeItems(lists: ItemLists): Promise<'written' | 'unchanged' | 'outdated'> {
  const next = await describe({ ...lists, objects: [...lists.objects] });
  const before = state.stored;
  const changed = [...next.texts].filter(([key, text]) => before.texts.get(key) !== text);
  const removed = [...before.texts.keys()].filter((key) => key !== headKey && !next.texts.has(key));
  const result = await kvStore.runStep(async (step) => {
    const head = await step.get<Partial<Head>>(headKey);
    if (head?.revision !== before.head?.revision) return 'outdated';
    if (before.head && changed.length + removed.length === 0) return 'unchanged';
    for (const [key, text] of changed) await step.put(key, text);
    for (const key of removed) await step.remove(key);
    await step.put(headKey, next.head);
    return 'written';
  });
  if (result === 'written') state.stored = next;
  return result;
}
