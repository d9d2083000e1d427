import { expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import frames from '../../testing/tak-frames.json';
import { listTakContacts } from './contacts';
import { getLocalTakNetworkInfo, getLocalTakNetworkStatus } from './local-network';
import { applyLocalTakNetworkSetting } from './local-start';

test('the desktop shell joins the network, and a stream that breaks is shown', async () => {
  const requests: string[] = [];
  vi.stubGlobal('fetch', async (path: string) => {
    requests.push(path);
    return Response.json({ address: '192.168.1.2', receiving: false });
  });
  let stream = {} as EventSource;
  vi.stubGlobal(
    'EventSource',
    class {
      constructor() {
        stream = this as unknown as EventSource;
      }
    },
  );
  setHost({ kind: 'desktop' });
  await applyLocalTakNetworkSetting();
  expect(getLocalTakNetworkInfo()).toEqual({ address: '192.168.1.2', receiving: false });
  const say = (message: object) => stream.onmessage?.({ data: JSON.stringify(message) } as MessageEvent);
  say({ data: btoa(frames.person.xml), from: '192.168.1.5' });
  expect(listTakContacts()).toHaveLength(1);
  stream.onerror?.({} as Event);
  expect(getLocalTakNetworkStatus()).toBe('reconnecting');
  say({ status: 'open', info: { receiving: true } });
  expect([getLocalTakNetworkStatus(), getLocalTakNetworkInfo()?.receiving]).toEqual(['open', true]);
  expect(requests).toContain('/__takmesh/start');
});

test('a shell that cannot join leaves it closed', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 500 }));
  setHost({ kind: 'desktop' });
  await applyLocalTakNetworkSetting();
  expect(getLocalTakNetworkStatus()).toBe('closed');
});
