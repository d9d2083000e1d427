/** What a plugin has started or opened, such as timers and sockets. The plugin knows each by a number. */

/** Says how a thing ends when its plugin does. */
export type Kind<Thing> = { end(thing: Thing): void };

/** In characters: what a plugin leaves with the app fills the page's memory, not its own. */
const mostCharacters = 64_000_000;

export class Holdings {
  #lastId = 0;
  #things = new Map<number, { kind: Kind<never>; thing: unknown }>();
  /** How many characters the app keeps for each thing, by its parts. */
  #lengths = new Map<number, Map<unknown, number>>();
  #total = 0;

  /** Fails, and ends the thing, when the app would keep too many characters for the plugin. */
  add<Thing>(kind: Kind<Thing>, thing: Thing, length = 0): number {
    this.#lastId++;
    try {
      if (length > 0) this.count(this.#lastId, '', length);
    } catch (error) {
      kind.end(thing);
      throw error;
    }
    this.#things.set(this.#lastId, { kind, thing });
    return this.#lastId;
  }

  /** The characters of a part of the thing, in place of those that it had. To be called before the app keeps them. */
  count(id: number, part: unknown, length: number): void {
    const parts = this.#lengths.get(id) ?? new Map();
    const total = this.#total + length - (parts.get(part) ?? 0);
    if (total > mostCharacters) throw new Error('the app keeps no more than 64 million characters for a plugin');
    this.#lengths.set(id, parts.set(part, length));
    this.#total = total;
  }

  uncount(id: number): void {
    for (const length of this.#lengths.get(id)?.values() ?? []) this.#total -= length;
    this.#lengths.delete(id);
  }

  /** Undefined for a number that names nothing of this kind. */
  get<Thing>(kind: Kind<Thing>, id: number): Thing | undefined {
    const held = this.#things.get(id);
    return held?.kind === kind ? (held.thing as Thing) : undefined;
  }

  /** Lets go of it without ending it. */
  take<Thing>(kind: Kind<Thing>, id: number): Thing | undefined {
    const thing = this.get(kind, id);
    if (thing !== undefined) {
      this.#things.delete(id);
      this.uncount(id);
    }
    return thing;
  }

  /** As they are now: what a callback adds or ends doesn't disturb the walk. */
  list<Thing>(kind: Kind<Thing>): [id: number, thing: Thing][] {
    return [...this.#things].filter(([, held]) => held.kind === kind).map(([id, { thing }]) => [id, thing as Thing]);
  }

  /** The latest first, since it can rest on earlier ones. One that fails to end keeps none of the others. */
  endAll(onFailure: (error: unknown) => void): void {
    const held = [...this.#things.values()].reverse();
    this.#things.clear();
    for (const { kind, thing } of held) {
      try {
        kind.end(thing as never);
      } catch (error) {
        onFailure(error);
      }
    }
  }
}
