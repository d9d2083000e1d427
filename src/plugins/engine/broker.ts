/**
 * Lets running plugins talk to each other without knowing of each other: topics that any of them may publish and hear,
 * and services that one provides and others call. Only JSON values cross.
 */

/** A plugin, as the bus sees it. */
export type BusMember = {
  readonly manifest: { readonly id: string; readonly name: string };
  readonly running: boolean;
  dispatch(fn: number, args: unknown[], label: string): void;
  settleLater(promise: number, isResolved: boolean, value: unknown): void;
  serve(fn: number, args: unknown[], request: number): void;
  release(fn: number): void;
  later(run: () => void): void;
};

type Subscription = { who: BusMember; topic: string; fn: number };
type Service = { who: BusMember; fn: number };
type Request = { caller: BusMember; promise: number; provider: BusMember };

/** Plugins that answer each other's messages with messages would go on until the page's stack is full. */
const deepestEmit = 20;

export class PluginBus {
  #listeners = new Map<number, Subscription>();
  #services = new Map<string, Service>();
  #pending = new Map<number, Request>();
  #lastHandle = 0;
  #lastRequest = 0;
  #depth = 0;

  on(who: BusMember, topic: string, fn: number): number {
    this.#lastHandle++;
    this.#listeners.set(this.#lastHandle, { who, topic, fn });
    return this.#lastHandle;
  }

  off(who: BusMember, handle: number): void {
    const listener = this.#listeners.get(handle);
    if (listener?.who !== who) return;
    this.#listeners.delete(handle);
    who.release(listener.fn);
  }

  /** All have heard it when this returns. Without a sender, the app itself speaks. */
  emitTopic(sender: BusMember | undefined, topic: string, payload: unknown): void {
    if (this.#depth >= deepestEmit)
      throw new Error(`bus.emit: "${topic}" is an answer to an answer, ${deepestEmit} deep`);
    const about = { from: sender?.manifest.id ?? 'app', topic };
    this.#depth++;
    try {
      for (const [handle, { who, topic: heard, fn }] of [...this.#listeners]) {
        if (heard === topic && this.#listeners.has(handle)) who.dispatch(fn, [payload, about], `bus ${topic}`);
      }
    } finally {
      this.#depth--;
    }
  }

  #findService(name: string): Service | undefined {
    const service = this.#services.get(name);
    return service?.who.running ? service : undefined;
  }

  /** Fails when another plugin has the name. */
  provide(who: BusMember, name: string, fn: number): void {
    const service = this.#findService(name);
    if (service && service.who !== who) {
      throw new Error(`The service "${name}" is already provided by ${service.who.manifest.name}`);
    }
    if (service) who.release(service.fn);
    this.#services.set(name, { who, fn });
  }

  /** False when no running plugin provides the service. */
  call(caller: BusMember, name: string, args: unknown[], promise: number): boolean {
    const service = this.#findService(name);
    if (!service) return false;
    this.#lastRequest++;
    const request = this.#lastRequest;
    this.#pending.set(request, { caller, promise, provider: service.who });
    service.who.later(() => service.who.serve(service.fn, args, request));
    return true;
  }

  /** Only the provider's own answer counts: others could guess the number. */
  reply(who: BusMember, request: number, isResolved: boolean, value: unknown): void {
    if (this.#pending.get(request)?.provider === who) this.#settle(request, isResolved, value);
  }

  #settle(request: number, isResolved: boolean, value: unknown): void {
    const pending = this.#pending.get(request);
    this.#pending.delete(request);
    pending?.caller.settleLater(pending.promise, isResolved, value);
  }

  /** For a plugin that has stopped. Who waits for its answer hears that none will come. */
  forget(who: BusMember): void {
    for (const [handle, listener] of this.#listeners) if (listener.who === who) this.#listeners.delete(handle);
    for (const [name, service] of this.#services) if (service.who === who) this.#services.delete(name);
    for (const [request, { caller, provider }] of this.#pending) {
      if (caller === who) this.#pending.delete(request);
      else if (provider === who) this.#settle(request, false, 'the service has gone');
    }
  }

  serviceNames(): string[] {
    return [...this.#services.keys()].filter((name) => this.#findService(name)).sort();
  }
}
