/**
 * Two devices of one user are given random work, connections that break at any point of an exchange, pages that end at any
 * moment, and browsers that lose their database. Afterwards both have the same map.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MapObject } from '../../objects/store/map-object';
import { accountAddress, createAccountService } from '../../testing/account-service';
import { createRandom } from '../../testing/random';
import type { AccountChange } from '../session/account-state';
import type { CloudSyncItem } from './cloud-item';

const user = 'ann@example.org';
const start = Date.UTC(2027, 0, 1);

const { setImmediate } = globalThis;
/** Until what was changed is in the local storage. */
const settle = () => new Promise<void>((resolve) => setImmediate(resolve));

/** Every answer is slow enough for changes to go out while it is on its way. */
vi.mock(import('../../core/timing'), async (load) => ({ ...(await load()), wait: () => settle() }));

/** Modules of its own, so that two devices can run beside each other. */
async function loadApp() {
  vi.resetModules();
  const [cycle, items, local, store, deletion, states, feed, tombstones, copies, account, merging] = await Promise.all([
    import('./sync-cycle'),
    import('./local-items'),
    import('../../objects/store/local-changes'),
    import('../../objects/store/object-store'),
    import('../../objects/store/deletion'),
    import('../../core/module-state'),
    import('../../objects/store/item-feed'),
    import('../../objects/store/tombstones'),
    import('../../objects/store/duplicates'),
    import('../session/account-state'),
    import('../../objects/store/remote-merge'),
  ]);
  return {
    ...cycle,
    ...items,
    ...local,
    ...store,
    ...deletion,
    ...states,
    ...feed,
    ...tombstones,
    ...copies,
    ...account,
    ...merging,
  };
}

const apps = [await loadApp(), await loadApp()];

function createLocalStorage() {
  const texts = new Map<string, string>();
  return {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => texts.set(key, text),
    removeItem: (key: string) => texts.delete(key),
  };
}

function createDevice(app: (typeof apps)[number], service: ReturnType<typeof createAccountService>, skew = 0) {
  const disk = {
    items: '[]',
    older: '[]',
    state: null as string | null,
    database: 'first',
    texts: createLocalStorage(),
    user: user as string | null,
  };
  let cycle: InstanceType<typeof app.SyncCycle>;
  /** The page ends, or the connection breaks, when these reach 0. */
  const left = { steps: Number.POSITIVE_INFINITY, requests: Number.POSITIVE_INFINITY };
  let meanwhile = async () => {};

  function step(): void {
    if (--left.steps < 0) throw new Error('The page has ended');
  }

  const items: typeof app.localItems = {
    ...app.localItems,
    load: async () => disk.database,
    async save() {
      step();
      disk.older = disk.items;
      disk.items = JSON.stringify(app.mapObjects());
      step();
      return true;
    },
  };
  const storage = {
    read: () => disk.state,
    write(text: string) {
      step();
      disk.state = text;
      return true;
    },
  };

  async function request(user: string, path: string, { method, body }: { method?: string; body?: object } = {}) {
    step();
    const isCut = --left.requests < 0;
    if (isCut && left.requests % 2) throw new TypeError('No connection');
    const headers = { authorization: `Bearer ${service.signIn(user)}` };
    const response = await service.fetch(accountAddress + path, {
      method,
      headers,
      body: body && JSON.stringify(body),
    });
    const answer = await response.json();
    await meanwhile();
    device.turnOn();
    if (!method) for (let turn = 0; turn < 3; turn++) await settle();
    if (isCut) throw new TypeError('The answer was lost');
    step();
    return answer;
  }

  const device = {
    disk,
    left,
    /** The apps share the clock and the local storage of this process: they work in turns. */
    turnOn(): void {
      vi.setSystemTime(clock + skew);
      vi.stubGlobal('localStorage', disk.texts);
    },
    whenAsking(run: () => Promise<void>) {
      meanwhile = run;
    },
    begin(): void {
      vi.clearAllTimers();
      app.resetModuleState();
      Object.assign(left, { steps: Number.POSITIVE_INFINITY, requests: Number.POSITIVE_INFINITY });
      device.turnOn();
      const stored: MapObject[] = JSON.parse(disk.items);
      app.replaceObjects(stored.filter(({ id, updatedAt }) => !app.itemTombstones.blocks(id, updatedAt)));
      cycle = new app.SyncCycle(items, storage, request, app.currentUser);
      if (disk.user) device.signIn(disk.user);
      app.itemFeed.add((change) => void cycle.noteChange(change));
    },
    signIn(email: string | null, change: AccountChange = 'signed-in'): void {
      device.turnOn();
      disk.user = change === 'signed-in' ? email : null;
      app.takeSession({ email, callsign: null, sessionToken: disk.user && 'token', isRemembered: true }, change);
    },
    /** What the user changes is kept from the moment on. */
    async change(run: () => void): Promise<void> {
      device.turnOn();
      run();
      disk.items = JSON.stringify(app.mapObjects());
      await settle();
    },
    async sync(): Promise<void> {
      device.turnOn();
      try {
        await cycle.run(app.currentUser() ?? '');
        await cycle.close();
      } catch (error) {
        if (!/ended|connection|lost/.test(String(error))) throw error;
      }
      await settle();
      if (left.steps < 0) device.begin();
      left.requests = Number.POSITIVE_INFINITY;
    },
    /** The browser has lost its database, and has an older copy of the items. */
    loseDatabase(): void {
      disk.items = disk.older;
      disk.database += '+';
      device.begin();
    },
    map: () =>
      Object.fromEntries(
        app
          .mapObjects()
          .map(({ id, name, visible, latlng, radius }) => [id, { name, visible, latlng, radius }] as const)
          .sort(([a], [b]) => (String(a) < String(b) ? -1 : 1)),
      ),
    app,
  };
  device.begin();
  return device;
}

let clock = start;

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  clock = start;
});
afterEach(() => vi.clearAllTimers());

const numberOf = (entry?: CloudSyncItem): number => Number(entry?.data?.name ?? 0);

async function play(seed: number, { skew = 0, withLoss = false, withOthers = false } = {}) {
  const random = createRandom(seed);
  const service = createAccountService();
  service.pageSize = 3;
  const devices = apps.map((app, index) => createDevice(app, service, index * skew));
  const held = new Map<string, number>();
  /** By an older one. */
  const replaced: string[] = [];
  const expected = new Map<string, string>();
  let edits = 0;
  let isLent = false;

  async function edit(device: (typeof devices)[number]): Promise<void> {
    clock += 10 + random(5000);
    const id = `item${random(6)}`;
    const name = String(++edits);
    await device.change(() => {
      const item = device.app.findObject(id);
      const kind = random(6);
      if (!item) {
        device.app.addNewItem({ id, type: 'circle', name, radius: 10, latlng: { lat: edits / 100, lng: 8 } });
        expected.set(id, name);
      } else if (kind === 0) {
        device.app.deleteObject(id);
        expected.delete(id);
      } else if (kind === 1) device.app.changeItems([item], { visible: !item.visible }, { isOwn: true });
      else {
        device.app.changeItems([item], { name, radius: edits });
        expected.set(id, name);
      }
    });
  }

  for (const device of devices) {
    const other = devices.find((one) => one !== device) ?? device;
    device.whenAsking(async () => {
      const editor = random(2) ? device : other;
      if (random(4) === 0 && !(isLent && editor === devices[0])) await edit(editor);
      for (const entry of service.itemsOf(user) as CloudSyncItem[]) {
        if (numberOf(entry) < (held.get(entry.id) ?? 0)) replaced.push(`${entry.id} in run ${seed}`);
        held.set(entry.id, numberOf(entry));
      }
    });
  }
  /** Somebody else uses the first device for a while, with an account or without, and clears its map. */
  async function lendDevice(): Promise<void> {
    const [device] = devices;
    isLent = true;
    device.begin();
    await device.sync();
    device.signIn(null, 'signed-out');
    const hasAccount = random(2) === 0;
    if (hasAccount) device.signIn('bob@example.org');
    if (hasAccount && random(2)) await device.sync();
    clock += 10 + random(5000);
    await device.change(() => device.app.deleteObjects(device.app.mapObjects(), { label: '' }));
    if (random(2)) device.begin();
    if (hasAccount && random(2)) await device.sync();
    if (hasAccount) device.signIn(null, 'signed-out');
    clock += 10 + random(5000);
    device.signIn(user);
    isLent = false;
  }

  for (let round = 0; round < 40; round++) {
    const device = devices[random(2)];
    if (withOthers && random(8) === 0) await lendDevice();
    const kind = random(withLoss ? 8 : 7);
    if (kind < 3) await edit(device);
    else if (kind === 7) device.loseDatabase();
    else {
      if (kind === 5) device.left.steps = random(12);
      if (kind === 6) device.left.requests = random(5);
      await device.sync();
    }
  }
  for (const device of devices) device.whenAsking(async () => {});
  for (let round = 0; round < 3; round++) for (const device of devices) await device.sync();
  const [first, second] = devices.map((device) => device.map());
  return { first, second, replaced, expected };
}

const seeds = Array.from({ length: 50 }, (_, index) => index + 1);

test.each([
  ['', {}],
  [', also when others clear the map of one while the user is signed out', { withOthers: true }],
])('both devices end with the last edit of each item, which no older one ever replaces%s', async (_, surroundings) => {
  for (const seed of seeds) {
    const { first, second, replaced, expected } = await play(seed, surroundings);
    expect(replaced).toEqual([]);
    expect(first, `run ${seed}`).toEqual(second);
    expect(Object.entries(first).map(([id, { name }]) => [id, name])).toEqual([...expected].sort());
  }
});

test.each([
  ['when browsers lose their database and go on with an older copy', { withLoss: true }],
  ['when the clock of one runs ten minutes ahead', { skew: 600_000 }],
])('both devices end alike %s', async (_, surroundings) => {
  for (const seed of seeds) {
    const { first, second } = await play(seed, surroundings);
    expect(first, `run ${seed}`).toEqual(second);
  }
});

test('devices that also hear each other nearby have nothing more to send once they agree', async () => {
  const service = createAccountService();
  const devices = apps.map((app) => createDevice(app, service));
  const [phone, laptop] = devices;
  await phone.change(() => void phone.app.addNewItem({ id: 'a', type: 'marker', latlng: { lat: 46, lng: 8 } }));
  for (const device of devices) await device.sync();
  await phone.change(() => void phone.app.changeItems([{ id: 'a' }], { folderId: 'camps' }, { isOwn: true }));
  const versions: number[] = [];
  for (let minute = 0; minute < 5; minute++) {
    for (const device of devices) await device.sync();
    for (const [from, to] of [devices, [laptop, phone]]) {
      await to.change(() => to.app.applyRemoteItem({ ...from.app.findObject('a') }, 'mesh'));
    }
    versions.push((service.itemsOf(user) as CloudSyncItem[])[0].updatedAt - start);
  }
  expect(versions.at(-1)).toBe(versions[1]);
});

test('what the user hides or files stays so when another device has heard the item nearby and is first', async () => {
  const service = createAccountService();
  const [laptop, phone] = apps.map((app) => createDevice(app, service));
  const latlng = { lat: 46, lng: 8 };
  const hear = (from: typeof phone, to: typeof phone) => {
    const items = from.app.mapObjects().map((item) => ({ ...item }));
    return to.change(() => void to.app.applyRemoteItems(items, 'a member'));
  };
  const arrange = ({ app, change }: typeof phone, id: string, fields: Partial<MapObject>) =>
    change(() => void app.changeItems([{ id }], fields, { isOwn: true }));
  const syncAll = async () => {
    for (const device of [phone, laptop, phone, laptop]) await device.sync();
    return [phone, laptop].map(({ app }) =>
      app.mapObjects().map(({ name, visible, folderId }) => `${name}${visible ? '' : ', hidden'} in ${folderId}`),
    );
  };
  await laptop.change(() => {
    for (const id of ['Cave', 'Barn', 'Well']) {
      laptop.app.addNewItem({ id, name: id, type: 'marker', latlng, folderId: 'a', visible: id !== 'Well' });
    }
  });
  await hear(laptop, phone);
  await arrange(laptop, 'Cave', { folderId: 'b' });
  await arrange(laptop, 'Barn', { visible: false });
  const arranged = ['Cave in b', 'Barn, hidden in a', 'Well, hidden in a'];
  expect(await syncAll()).toEqual([arranged, arranged]);

  clock += 1000;
  await phone.change(() => void phone.app.changeItems([{ id: 'Cave' }], { name: 'Dry cave' }));
  await hear(phone, laptop);
  await arrange(phone, 'Cave', { visible: false });
  const changed = ['Dry cave, hidden in b', ...arranged.slice(1)];
  expect(await syncAll()).toEqual([changed, changed]);
});

test('one file that is imported on both devices is there once, and every clue names the area that is left', async () => {
  const latlngs = [46, 47, 48].map((lat) => ({ lat, lng: lat % 2 }));
  for (const seed of seeds) {
    const random = createRandom(seed);
    const service = createAccountService();
    const devices = apps.map((app) => createDevice(app, service));
    const names = ['area', 'boot'];
    const addClue = ({ app }: (typeof devices)[number], name: string, assignmentId: unknown) =>
      app.addNewItem({ type: 'clue', name, latlng: latlngs[0], clue: { assignmentId: String(assignmentId) } });
    for (const [index, device] of devices.entries()) {
      await device.change(() => {
        device.app.addNewItem({ id: `area${index}`, type: 'assignment-area', name: 'area', latlngs });
        addClue(device, 'boot', `area${index}`);
      });
      if (random(2)) await device.sync();
    }
    for (let step = 0; step < 20; step++) {
      const device = devices[random(2)];
      const kind = random(6);
      clock += random(3000);
      if (kind === 0) device.begin();
      else if (kind < 3) await device.sync();
      else if (kind < 5) await device.change(device.app.sweepEchoesAndDuplicates);
      else {
        const area = device.app.mapObjects().findLast(({ name }) => name === 'area');
        names.push(`clue ${step}`);
        await device.change(() => void addClue(device, `clue ${step}`, area?.id));
      }
    }
    for (const device of [...devices, ...devices]) {
      await device.sync();
      await device.change(device.app.sweepEchoesAndDuplicates);
      await device.sync();
    }
    const found = devices.map(({ app }) =>
      app
        .mapObjects()
        .map(({ name, clue }) => [name, clue?.assignmentId])
        .sort(),
    );
    const expected = names.sort().map((name) => [name, name === 'area' ? undefined : 'area0']);
    expect(found, `run ${seed}`).toEqual([expected, expected]);
  }
});

test('what a TAK user deletes is for the TAK links to tell: the account never hears when it is drawn again', async () => {
  const service = createAccountService();
  const [phone, laptop] = apps.map((app) => createDevice(app, service));
  for (const { change, app } of [phone, laptop]) {
    await change(() => app.applyRemoteItem({ id: 'tak:a', latlng: { lat: 46, lng: 8 }, updatedAt: start }, 'tak'));
  }
  await phone.change(() => phone.app.removeRemoteObject('tak:a', 'tak'));
  for (const device of [phone, laptop]) await device.sync();
  expect([phone, laptop].map(({ app }) => app.mapObjects().length)).toEqual([0, 1]);
});

test('what others delete while the user is signed out comes back; what the user deletes is deleted', async () => {
  const service = createAccountService();
  const [tablet, phone] = apps.map((app, index) => createDevice(app, service, index * 600_000));
  const remove = (...names: string[]) =>
    tablet.change(() => {
      const items = tablet.app.mapObjects().filter(({ name }) => names.includes(name));
      tablet.app.deleteObjects(items, { label: '' });
    });
  const names = async () => {
    for (const device of [tablet, phone, tablet]) await device.sync();
    return [tablet, phone].map(({ app }) => app.mapObjects().map(({ name }) => name));
  };
  for (const name of ['Camp', 'Spring', 'Hut', 'Ford']) {
    await phone.change(() => void phone.app.addNewItem({ type: 'marker', name, latlng: { lat: 46, lng: 8 } }));
  }
  expect(await names()).toEqual(Array(2).fill(['Camp', 'Spring', 'Hut', 'Ford']));

  await remove('Ford'); // and signs out before that is sent
  tablet.signIn(null, 'signed-out');
  await remove('Camp', 'Spring', 'Hut');
  tablet.begin();
  tablet.signIn(user);
  expect(await names()).toEqual(Array(2).fill(['Camp', 'Spring', 'Hut']));

  tablet.signIn(user, 'expired');
  await remove('Hut');
  tablet.begin();
  await remove('Spring');
  tablet.signIn(user);
  expect(await names()).toEqual(Array(2).fill(['Camp']));
});
