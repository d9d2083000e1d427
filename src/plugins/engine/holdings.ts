/** What a plugin has started or opened, such as timers and sockets. The plugin knows each by a number. */

/** Says how a thing ends when its plugin does. */
export type Kind<Thing> = { end(thing: Thing): void };

export class Holdings {
  #lastId = 0;
  #things = new Map<number, { kind: Kind<never>; thing: unknown }>();

  add<Thing>(kind: Kind<Thing>, thing: Thing): number {
    this.#lastId++;
    this.#things.set(this.#lastId, { kind, thing });
    return this.#lastId;
  }

  /** Undefined for a number that names nothing of this kind. */
  get<Thing>(kind: Kind<Thing>, id: number): Thing | undefined {
    const held = this.#things.get(id);
    return held?.kind === kind ? (held.thing as Thing) : undefined;
  }

  /** Lets go of it without ending it. */
  take<Thing>(kind: Kind<Thing>, id: number): Thing | undefined {
    const thing = this.get(kind, id);
    if (thing !== undefined) this.#things.delete(id);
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
