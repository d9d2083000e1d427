/**
 * Three members of a team are given random work, clocks that run ahead, and a relay that they lose at any moment. Their
 * pages are killed and opened again. After each round, once all are back, they have the same map.
 */
import { expect, test, vi } from 'vitest';
import { beginWorld, cutLines, killPage, type Page, runInPage, seedsFor, world } from '../../testing/simulated-pages';

/** Modules of its own, so that the members can run beside each other. */
async function loadApp() {
  vi.resetModules();
  const [session, sending, local, store, deletion, merging, tombstones, states, hooks] = await Promise.all([
    import('./team-session'),
    import('./send-to-team'),
    import('../../objects/store/local-changes'),
    import('../../objects/store/object-store'),
    import('../../objects/store/deletion'),
    import('../../objects/store/remote-merge'),
    import('../../objects/store/tombstones'),
    import('../../core/module-state'),
    import('../../core/hook'),
  ]);
  hooks.keepConnections();
  return { ...session, ...sending, ...local, ...store, ...deletion, ...merging, ...tombstones, ...states };
}

type Member = Page & {
  app: Awaited<ReturnType<typeof loadApp>>;
  /** What the device has stored. */
  disk: { items: string; deleted: [id: string, time: number][] };
};

const apps = [await loadApp(), await loadApp(), await loadApp()];

const session = { name: 'Ann', code: 'TEAM000001', transport: 'lan', bridgeUrl: 'relay.local:8080' } as const;

/** As after each start, until the relay answers. */
function joinSoon(member: Member): void {
  setTimeout(() => member.app.joinTeamSession(session).catch(() => joinSoon(member)), 1500);
}

function open(member: Member): void {
  if (member.isOpen) return;
  member.isOpen = true;
  const { app, disk } = member;
  runInPage(member, 0, () => {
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
  killPage(member);
}

/** Adds, changes or deletes an item of this name, and notes what is to become of it. */
function edit({ app }: Member, name: string, expected: Map<string, string>): void {
  const id = `item${world.random(2)}`;
  const item = app.findObject(id);
  expected.set(id, name);
  if (!item) app.addNewItem({ id, type: 'marker', name, latlng: { lat: world.random(80), lng: 8 } });
  else if (world.random(5) > 0) app.changeItems([item], { name });
  else {
    app.deleteObject(id);
    expected.delete(id);
  }
}

const mapOf = ({ app }: Member) =>
  Object.fromEntries(app.mapObjects().map(({ id, name, latlng, updatedAt }) => [id, { name, latlng, updatedAt }]));

const createMember = (app: Member['app'], skew = 0): Member => {
  const disk = { items: '[]', deleted: [] };
  return { app, skew, isOnline: true, isOpen: false, count: 0, disk };
};

/** Returns the maps of all, once they have had the time to agree. */
async function play(seed: number, skew = 0) {
  beginWorld(seed);
  const { random } = world;
  const members = apps.map((app, index) => createMember(app, index === 0 ? skew : 0));
  const expected = new Map<string, string>();
  members.forEach(open);
  for (let step = 0; step < 15; step++) {
    await vi.advanceTimersByTimeAsync(10 + random(random(2) ? 2000 : 20_000));
    const member = members[random(members.length)];
    const kind = random(10);
    if (kind < 6 && member.isOpen) runInPage(member, 0, () => edit(member, String(step), expected));
    if (kind === 6) kill(member);
    if (kind === 7) members.forEach(open);
    if (kind === 8) world.isRelayUp = !world.isRelayUp;
    if (kind === 9) member.isOnline = !member.isOnline;
    cutLines();
  }
  members.forEach(open);
  world.isRelayUp = true;
  for (const member of members) member.isOnline = true;
  await vi.advanceTimersByTimeAsync(75_000);
  const maps = members.map(mapOf);
  members.forEach(kill);
  vi.clearAllTimers();
  return { maps, expected: Object.fromEntries(expected) };
}

const seeds = seedsFor(100);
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

test('what a member changes on a device outside the session reaches all, but not what they hide there', async () => {
  beginWorld(1);
  const members = apps.map((app) => createMember(app));
  members.forEach(open);
  await vi.advanceTimersByTimeAsync(10_000);
  const [phone] = members;
  const hear = async (changes: object) => {
    const record = { id: 'a', type: 'marker', name: 'Alpha', latlng: { lat: 46, lng: 8 }, ...changes };
    runInPage(phone, 0, () => phone.app.applyRemoteItem(record, 'account'));
    await vi.advanceTimersByTimeAsync(4000);
    return members.map(({ app }) => app.findObject('a')?.updatedAt);
  };
  expect(await hear({ updatedAt: 1000 })).toEqual([1000, 1000, 1000]);
  expect(await hear({ updatedAt: 1001, visible: false })).toEqual([1001, 1000, 1000]);
  members.forEach(kill);
});
