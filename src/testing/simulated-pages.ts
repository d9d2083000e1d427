/**
 * The pages of several devices in one test, each with modules and a clock of its own, and a relay that they lose at any
 * moment. They run under fake timers, by chance that can be repeated.
 */
import { afterEach, beforeEach, vi } from 'vitest';
import { moduleState } from '../core/module-state';
import { createRandom } from './random';

export type Page = {
  /** Milliseconds by which its clock runs ahead. */
  skew: number;
  isOnline: boolean;
  isOpen: boolean;
  /** Counts how often it was closed. */
  count: number;
};

export const world = moduleState(() => ({
  /** What happens depends on the seed alone. */
  random: createRandom(1),
  isRelayUp: true,
  /** Which page runs now: the clock, timers and sockets are its own. */
  acting: { skew: 0, isOnline: true, isOpen: true, count: 0 } as Page,
  lines: [] as Line[],
  plainTimeout: setTimeout,
}));

/** Runs in the page, unless that is closed by then. */
function inPage(page: Page, run: () => void): () => void {
  const { count } = page;
  return () => {
    if (page.count !== count) return;
    world.acting = page; // also for what follows in promises
    run();
  };
}

export const runInPage = (page: Page, time: number, run: () => void): void =>
  void world.plainTimeout(inPage(page, run), time);

beforeEach(() => {
  vi.useFakeTimers();
  const { now } = Date;
  const { setTimeout, setInterval } = globalThis;
  world.plainTimeout = setTimeout;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + world.acting.skew);
  vi.spyOn(Math, 'random').mockImplementation(() => world.random(2 ** 31) / 2 ** 31);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('setTimeout', (run: () => void, time: number) => setTimeout(inPage(world.acting, run), time));
  vi.stubGlobal('setInterval', (run: () => void, time: number) => setInterval(inPage(world.acting, run), time));
  vi.stubGlobal('WebSocket', Line);
});
afterEach(() => {
  vi.clearAllTimers();
  vi.unstubAllGlobals(); // before the real timers come back
});

/** A socket between a page and the relay. */
class Line {
  readyState = 0;
  readonly bufferedAmount = 0;
  readonly owner = world.acting;
  readonly delay = world.random(300);
  onopen = (): void => {};
  onclose = (): void => {};
  onmessage = (_event: { data: unknown }): void => {};

  constructor() {
    this.#later(() => {
      if (this.readyState > 0) return;
      world.lines.push(this);
      cutLines();
      if (!world.lines.includes(this)) return;
      this.readyState = 1;
      this.onopen();
    });
  }

  #later(run: () => void, time = this.delay): void {
    runInPage(this.owner, time, run);
  }

  send(data: string): void {
    this.#later(() => {
      if (!world.lines.includes(this)) return;
      for (const other of world.lines) if (other !== this) other.#bring(data);
    });
  }

  #bring(data: string): void {
    this.#later(() => world.lines.includes(this) && this.onmessage({ data }));
  }

  /** The page notices after a while. */
  cut(): void {
    this.#later(() => {
      this.readyState = 3;
      this.onclose();
    }, world.random(5000));
  }

  close(): void {
    this.readyState = 3;
    world.lines = world.lines.filter((line) => line !== this);
  }
}

/** Those of whom is away. What is under way on them is lost. */
export function cutLines(): void {
  const isCut = ({ owner }: Line): boolean => !world.isRelayUp || !owner.isOnline;
  const gone = world.lines.filter(isCut);
  world.lines = world.lines.filter((line) => !isCut(line));
  for (const line of gone) line.cut();
}

/** As a phone closes it: without a word. */
export function killPage(page: Page): void {
  page.isOpen = false;
  page.count++;
  world.lines = world.lines.filter(({ owner }) => owner !== page);
}

/** All begins anew, and is the same for the same seed. */
export function beginWorld(seed: number): void {
  vi.setSystemTime(Date.UTC(2027, 0, 1));
  Object.assign(world, { random: createRandom(seed), isRelayUp: true });
  world.lines = [];
}

const { ROUNDS, SEED } = process.env;

/** `ROUNDS=1000 npx vitest run --project node three-members` plays more, and `SEED=7` one round again. */
export const seedsFor = (rounds: number): number[] =>
  SEED ? [Number(SEED)] : Array.from({ length: Number(ROUNDS ?? rounds) }, (_, index) => index + 1);
