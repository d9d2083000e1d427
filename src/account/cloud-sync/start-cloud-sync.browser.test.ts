import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { resetModuleState } from '../../core/module-state';
import { services } from '../../core/services';
import { kvStore, partingStore } from '../../core/storage/key-value-store';
import { confirmClearMap } from '../../objects/marker/clear-map';
import { addMapObject, changeItems } from '../../objects/store/local-changes';
import { findObject, mapObjects } from '../../objects/store/object-store';
import { loadMapItems, persistMapItems } from '../../objects/store/persistence';
import { createAccountService } from '../../testing/account-service';
import { answerDialog } from '../../testing/dialogs';
import { eventually } from '../../testing/eventually';
import { notificationCenter } from '../../ui/notifications';
import { changeSession } from '../session/account-state';
import { cloudSyncClient, startCloudSync } from './start-cloud-sync';

const email = 'ann@example.org';
const latlng = { lat: 46, lng: 8 };
const remote = { id: 'theirs', updatedAt: 5, data: { type: 'circle', name: 'Search area', latlng, radius: 250 } };

let service: ReturnType<typeof createAccountService>;
const held = () => service.itemsOf(email).map(({ data }) => data?.name);
const titles = () => notificationCenter.list().map(({ title }) => title);

/** What another device sends. */
const sendFromElsewhere = (...items: object[]) =>
  service.fetch('https://account.test/v1/sync/items', {
    method: 'POST',
    headers: { authorization: `Bearer ${service.signIn(email)}` },
    body: JSON.stringify({ items }),
  });

const signIn = (): void =>
  changeSession({ email, callsign: null, sessionToken: service.signIn(email), isRemembered: false }, 'signed-in');

async function start(): Promise<void> {
  services.account = 'https://account.test';
  await loadMapItems();
  startCloudSync();
}

beforeEach(async () => {
  await kvStore.clear();
  await partingStore.clear();
  localStorage.clear();
  service = createAccountService();
  vi.stubGlobal('fetch', service.fetch);
  await start();
});
afterEach(async () => {
  cloudSyncClient()?.stop();
  await persistMapItems();
});

test('signing in is enough, and then every change goes to the other side within seconds', async () => {
  addMapObject({ type: 'marker', name: 'Camp', latlng });
  signIn();
  await eventually(() => expect(held()).toEqual(['Camp']));

  await sendFromElsewhere(remote);
  await eventually(() => expect(findObject('theirs')).toMatchObject({ name: 'Search area', radius: 250 }));
  changeItems([{ id: 'theirs' }], { name: 'Searched' });
  await eventually(() => expect(held()).toEqual(['Camp', 'Searched']));
  await sendFromElsewhere({ id: 'theirs', updatedAt: Date.now() + 1000, deleted: true });
  await eventually(() => expect(mapObjects().map(({ name }) => name)).toEqual(['Camp']));
});

test('what comes back of a lost database is compared anew, and replaces nothing that is newer', async () => {
  addMapObject({ id: 'a', type: 'marker', name: 'old', latlng });
  signIn();
  await eventually(() => expect(held()).toEqual(['old']));
  await persistMapItems();
  const copies = new Map<string, unknown>();
  await kvStore.iterate((value, key) => void copies.set(key, value));
  changeItems([{ id: 'a' }], { name: 'new' });
  await eventually(() => expect(held()).toEqual(['new']));
  await eventually(() => expect(cloudSyncClient()?.status).toBe('ok'));
  cloudSyncClient()?.stop();
  await persistMapItems();

  await kvStore.clear();
  for (const [key, value] of copies) if (key !== 'quarlith_account_items') await kvStore.setItem(key, value);
  resetModuleState();
  await start();
  expect(findObject('a')?.name).toBe('old');
  signIn();
  await eventually(() => expect(findObject('a')?.name).toBe('new'));
  expect(held()).toEqual(['new']);
});

test.each([true, false])(
  'clearing the map waits for items that are on their way, and clears them too: %s',
  async (come) => {
    await sendFromElsewhere(remote, { ...remote, id: 'second' });
    service.pageSize = 1;
    let endWaiting = () => {};
    const waiting = new Promise<void>((resolve) => {
      endWaiting = resolve;
    });
    vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
      if (String(request[0]).endsWith('since=1')) {
        await waiting;
        if (!come) throw new TypeError('no signal');
      }
      return service.fetch(...request);
    });
    signIn();
    await eventually(() => expect(mapObjects()).toHaveLength(1));
    const clear = async () => {
      const clearing = confirmClearMap();
      expect(await answerDialog('ok')).toContain('This also changes the map on your other devices.');
      await eventually(() =>
        expect(document.querySelector('.q-dlg')?.textContent).toContain('Getting the latest items'),
      );
      return { clearing };
    };
    const { clearing: givenUp } = await clear();
    await answerDialog('Cancel', 'Getting the latest items');
    await givenUp;
    expect(mapObjects()).toHaveLength(1);

    const { clearing } = await clear();
    endWaiting();
    await clearing;
    expect(mapObjects()).toEqual([]);
    if (come) await eventually(() => expect(held()).toEqual([]));
  },
);

test('a full account and the end of the session are told, once each', async () => {
  service.quota = 0;
  signIn();
  addMapObject({ type: 'marker', name: 'Camp', latlng });
  await eventually(() => expect(cloudSyncClient()).toMatchObject({ status: 'error', error: 'quota' }));
  await cloudSyncClient()?.syncNow();
  service.revokeSessions();
  await cloudSyncClient()?.syncNow();
  await eventually(() => expect(cloudSyncClient()?.status).toBe('signed_out'));
  await eventually(() =>
    expect(titles()).toEqual(['Signed out on this device', 'Some map items are not in your account: it is full']),
  );
});

test('a page that is hidden right after a change sends it, and lets another one sync', async () => {
  signIn();
  await eventually(() => expect(cloudSyncClient()?.status).toBe('ok'));
  const hidden = vi.spyOn(document, 'hidden', 'get');
  addMapObject({ type: 'marker', name: 'Camp', latlng });
  hidden.mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  await navigator.locks.request('quarlith-cloud-sync', () => expect(held()).toEqual(['Camp']));
});
