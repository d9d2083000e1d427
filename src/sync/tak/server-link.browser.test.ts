import { beforeEach, expect, test, vi } from 'vitest';
import { resetModuleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { readLocalText } from '../../core/storage/local-text';
import { deleteObject } from '../../objects/store/deletion';
import { addMapObject } from '../../objects/store/local-changes';
import { applyRemoteItem } from '../../objects/store/remote-merge';
import { tombstonesKey } from '../../objects/store/tombstones';
import { connectTakServer, disconnectTakServer } from './server-link';

/** What the server was sent. */
let sent: string[];

beforeEach(() => {
  sent = [];
  vi.stubGlobal(
    'WebSocket',
    class {
      readyState = 0;
      onopen = (): void => {};
      send = (text: string) => void sent.push(text);
      close(): void {}
      constructor() {
        setTimeout(() => {
          this.readyState = 1;
          this.onopen();
        });
      }
    },
  );
});

const add = (id: string) => addMapObject({ id, type: 'marker', name: id, latlng: { lat: 46, lng: 8 } });
const whenStored = (id: string) => expect.poll(() => readLocalText(tombstonesKey)).toContain(`"${id}"`);
const whenSent = (part: string) => expect.poll(() => sent.join()).toContain(part);

test('a server hears of what was deleted since the last greeting, also after a reload, and of nothing before the first', async () => {
  for (const id of ['old', 'gone']) add(id);
  deleteObject('old');
  await connectTakServer('ws://server');
  await whenSent('.obj.gone"');
  await expect.poll(() => kvStore.keys()).toContainEqual(expect.stringContaining('ws://server')); // the greeting
  disconnectTakServer();
  deleteObject('gone');
  await whenStored('gone');
  resetModuleState();
  await connectTakServer('ws://server');
  await whenSent('.obj.gone.delete"');
  expect(sent.join()).not.toContain('.obj.old.delete"');
});

test('what a member changes is new in the own copy too', async () => {
  add('danger');
  await connectTakServer('ws://server');
  await whenSent('callsign="danger"');
  const changed = { id: 'danger', type: 'marker', name: 'Cleared', latlng: { lat: 46, lng: 8 } };
  applyRemoteItem({ ...changed, updatedAt: Date.now() + 1000 }, 'pmember01');
  await whenSent('callsign="Cleared"');
});
