import { expect, test, vi } from 'vitest';

test('code that runs for 10 s is noted, until the page answers', async () => {
  let listen = (_event: { data: string }): void => {};
  let file = '';
  const handle = {
    write: (bytes: Uint8Array) => {
      file = new TextDecoder().decode(bytes);
    },
    flush() {},
  };
  const folder = { getFileHandle: async () => ({ createSyncAccessHandle: async () => handle }) };
  const root = { getDirectoryHandle: async () => folder };
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => root } });
  vi.stubGlobal('self', { name: 'page' });
  vi.stubGlobal('addEventListener', (_: string, listener: typeof listen) => {
    listen = listener;
  });
  vi.useFakeTimers();
  await import('./call-watcher');
  await vi.advanceTimersByTimeAsync(0);
  const size = file.length;
  const call = (data: string, time: number): string => {
    listen({ data });
    vi.advanceTimersByTime(time);
    return file.trim();
  };
  expect([call('acme.a', 9999), call('', 60_000), call('acme.a', 9999), call('acme.b', 9999)]).toEqual([
    '',
    '',
    '',
    '',
  ]);
  expect(call('acme.a', 10_000)).toBe('acme.a');
  expect(file).toHaveLength(size);
  expect(call('', 60_000)).toBe('');
});
