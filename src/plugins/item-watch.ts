/** Turns what happens to map items into what plugins are told of them. */
import type { ItemChange as FeedChange } from '../objects/store/item-feed';
import type { MapObject } from '../objects/store/map-object';
import type { ItemChange } from './engine/host-services';
import { toPluginItem } from './item-mapping';

/** In milliseconds: changes come in bursts. */
const pause = 250;

export class ItemWatch {
  /** The items that plugins know of, and as what. Empty where none was told yet: writing all down takes too long. */
  #known: Map<string, string> | undefined;
  #changed = new Map<string, MapObject | null>();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #tell: (change: ItemChange) => void;

  constructor(tell: (change: ItemChange) => void) {
    this.#tell = tell;
  }

  /** Begins with the items that are there. */
  start(items: readonly MapObject[]): void {
    this.#known ??= new Map(items.map(({ id }) => [String(id), '']));
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#known = undefined;
    this.#changed.clear();
  }

  note({ changed, removed }: Pick<FeedChange, 'changed' | 'removed'>): void {
    if (!this.#known) return;
    for (const item of changed) this.#changed.set(String(item.id), item);
    for (const { id } of removed) this.#changed.set(String(id), null);
    this.#timer ??= setTimeout(() => this.#tellAll(), pause);
  }

  #tellAll(): void {
    this.#timer = undefined;
    const changes = [...this.#changed];
    this.#changed.clear();
    for (const [id, object] of changes) this.#tellOne(id, object);
  }

  #tellOne(id: string, object: MapObject | null): void {
    const known = this.#known?.get(id);
    if (!this.#known || (!object && known === undefined)) return;
    if (!object) {
      this.#known.delete(id);
      this.#tell({ change: 'remove', id, item: null });
      return;
    }
    const item = toPluginItem(object);
    const { updatedAt: _, ...content } = item;
    const text = JSON.stringify(content);
    if (text === known) return; // plugins don't see what was changed
    this.#known.set(id, text);
    this.#tell({ change: known === undefined ? 'add' : 'update', id, item });
  }
}
