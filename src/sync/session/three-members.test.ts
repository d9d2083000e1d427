/**
 * Three members of a team are given random work, clocks that run ahead, and a relay that they lose at any moment. Their
 * pages are killed and opened again. After each round, once all are back, they have the same map.
 *
 * `ROUNDS=1000 npx vitest run three-members --project node` plays more, and `SEED=7` one round again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createRandom } from '../../testing/random';

/** Modules of its own, so that the members can run beside each other. */
async function loadApp() {
  vi.resetModules();
  const [session, sending, local, store, deletion, tombstones, states, hooks] = await Promise.all([
    import('./team-session'),
    import('./send-to-team'),
    import('../../objects/store/local-changes'),
    import('../../objects/store/object-store'),
    import('../../objects/store/deletion'),
    import('../../objects/store/tombstones'),
    import('../../core/module-state'),
    import('../../core/hook'),
  ]);
  hooks.keepConnections();
  return { ...session, ...sending, ...local, ...store, ...deletion, ...tombstones, ...states };
}

type Member = {
  app: Awaited<ReturnType<typeof loadApp>>;
  /** Milliseconds by which their clock runs ahead. */
  skew: number;
  isOnline: boolean;
  isOpen: boolean;
  /** Counts how often the app was closed. */
  page: number;
  /** What the device has stored. */
  disk: { items: string; deleted: [id: string, time: number][] };
};

const apps = [await loadApp(), await loadApp(), await loadApp()];

/** Whose page runs now: the clock, timers and sockets are theirs. */
let acting = { skew: 0, page: 0 } as Member;
let lines: Line[] = [];
let isRelayUp = true;
let random = createRandom(1);

const start = Date.UTC(2027, 0, 1);

/** Runs in the member's page, unless that is closed by then. */
function inPage(member: Member, run: () => void): () => void {
  const { page } = member;
  return () => {
    if (member.page !== page) return;
    acting = member; // also for what follows in promises
    run();
  };
}

let plainTimeout: typeof setTimeout;

const runLater = (member: Member, time: number, run: () => void): void => void plainTimeout(inPage(member, run), time);

beforeEach(() => {
  vi.useFakeTimers();
  const { now } = Date;
  const { setTimeout, setInterval } = globalThis;
  plainTimeout = setTimeout;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + acting.skew);
  vi.spyOn(Math, 'random').mockImplementation(() => random(2 ** 31) / 2 ** 31);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('setTimeout', (run: () => void, time: number) => setTimeout(inPage(acting, run), time));
  vi.stubGlobal('setInterval', (run: () => void, time: number) => setInterval(inPage(acting, run), time));
  vi.stubGlobal('WebSocket', Line);
});
afterEach(() => {
  vi.clearAllTimers();
  vi.unstubAllGlobals(); // before the real timers come back
});

/** A socket between a member's page and the relay. */
class Line {
  readyState = 0;
  readonly bufferedAmount = 0;
  readonly owner = acting;
  readonly delay = random(300);
  onopen = (): void => {};
  onclose = (): void => {};
  onmessage = (_event: { data: unknown }): void => {};

  constructor() {
    this.#later(() => {
      if (this.readyState > 0) return;
      lines.push(this);
      cutLines();
      if (!lines.includes(this)) return;
      this.readyState = 1;
      this.onopen();
    });
  }

  #later(run: () => void, time = this.delay): void {
    runLater(this.owner, time, run);
  }

  send(data: string): void {
    this.#later(() => {
      if (!lines.includes(this)) return;
      for (const other of lines) if (other !== this) other.#bring(data);
    });
  }

  #bring(data: string): void {
    this.#later(() => lines.includes(this) && this.onmessage({ data }));
  }

  /** The page notices after a while. */
  cut(): void {
    this.#later(() => {
      this.readyState = 3;
      this.onclose();
    }, random(5000));
  }

  close(): void {
    this.readyState = 3;
    lines = lines.filter((line) => line !== this);
  }
}

/** Those of whom is away. What is under way on them is lost. */
function cutLines(): void {
  const isCut = ({ owner }: Line): boolean => !isRelayUp || !owner.isOnline;
  const gone = lines.filter(isCut);
  lines = lines.filter((line) => !isCut(line));
  for (const line of gone) line.cut();
}

const session = { name: 'Ann', code: 'TEAM000001', transport: 'lan', bridgeUrl: 'relay.local:8080' } as const;

/** As after each start, until the relay answers. */
function joinSoon({ app }: Member): void {
  setTimeout(() => app.joinTeamSession(session).catch(() => joinSoon(acting)), 1500);
}

function open(member: Member): void {
  if (member.isOpen) return;
  member.isOpen = true;
  const { app, disk } = member;
  runLater(member, 0, () => {
    app.resetModuleState();
    for (const [id, time] of disk.deleted) app.itemTombstones.bury(id, time);
    app.replaceObjects(JSON.parse(disk.items));
    app.startSendingToTeam();
    joinSoon(member);
  });
}

function kill(member: Member): void {
  if (!member.isOpen) return;
  const { app } = member;
  member.disk = { items: JSON.stringify(app.mapObjects()), deleted: app.itemTombstones.entries() };
  member.isOpen = false;
  member.page++;
  lines = lines.filter(({ owner }) => owner !== member);
}

/** Adds, changes or deletes an item of this name, and notes what is to become of it. */
function edit({ app }: Member, name: string, expected: Map<string, string>): void {
  const id = `item${random(2)}`;
  const item = app.findObject(id);
  expected.set(id, name);
  if (!item) app.addNewItem({ id, type: 'marker', name, latlng: { lat: random(80), lng: 8 } });
  else if (random(5) > 0) app.changeItems([item], { name });
  else {
    app.deleteObject(id);
    expected.delete(id);
  }
}

const mapOf = ({ app }: Member) =>
  Object.fromEntries(app.mapObjects().map(({ id, name, latlng, updatedAt }) => [id, { name, latlng, updatedAt }]));

/** Returns the maps of all, once they have had the time to agree. */
async function play(seed: number, skew = 0) {
  vi.setSystemTime(start);
  random = createRandom(seed);
  lines = [];
  isRelayUp = true;
  const members = apps.map((app, index): Member => {
    const disk = { items: '[]', deleted: [] };
    return { app, skew: index === 0 ? skew : 0, isOnline: true, isOpen: false, page: 0, disk };
  });
  const expected = new Map<string, string>();
  members.forEach(open);
  for (let step = 0; step < 15; step++) {
    await vi.advanceTimersByTimeAsync(10 + random(random(2) ? 2000 : 20_000));
    const member = members[random(members.length)];
    const kind = random(10);
    if (kind < 6 && member.isOpen) runLater(member, 0, () => edit(member, String(step), expected));
    if (kind === 6) kill(member);
    if (kind === 7) members.forEach(open);
    if (kind === 8) isRelayUp = !isRelayUp;
    if (kind === 9) member.isOnline = !member.isOnline;
    cutLines();
  }
  members.forEach(open);
  isRelayUp = true;
  for (const member of members) member.isOnline = true;
  await vi.advanceTimersByTimeAsync(75_000);
  const maps = members.map(mapOf);
  members.forEach(kill);
  vi.clearAllTimers();
  return { maps, expected: Object.fromEntries(expected) };
}

const { ROUNDS = 100, SEED } = process.env;
const seeds = SEED ? [Number(SEED)] : Array.from({ length: Number(ROUNDS) }, (_, index) => index + 1);
const timeout = 60_000 + 1000 * seeds.length;

test('all end with the last change of each item', { timeout }, async () => {
  for (const seed of seeds) {
    const { maps, expected } = await play(seed);
    for (const map of maps) {
      const names = Object.entries(map).map(([id, { name }]) => [id, name]);
      expect(Object.fromEntries(names), `seed ${seed}`).toEqual(expected);
    }
    expect(maps, `seed ${seed}`).toEqual([maps[0], maps[0], maps[0]]);
  }
});

test('all end alike when the clock of one runs ten minutes ahead', { timeout }, async () => {
  for (const seed of seeds) {
    const { maps } = await play(seed, 600_000);
    expect(maps, `seed ${seed}`).toEqual([maps[0], maps[0], maps[0]]);
  }
});
