import { beforeEach, expect, test, vi } from 'vitest';
import { chooseLocalPeerId, holdLocalIdClaim } from './peer-id';

function makeStore(...entries: [string, string][]) {
  const texts = new Map(entries);
  return {
    texts,
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
    removeItem: (key: string) => void texts.delete(key),
  };
}

const localStorage = makeStore();
beforeEach(() => {
  localStorage.texts.clear();
  vi.useFakeTimers();
});

/** A page in a tab, with what the tab's storage holds. */
function openTab(sessionStorage = makeStore(), isReload = false) {
  const target = new EventTarget();
  const { id, device } = chooseLocalPeerId({ localStorage, sessionStorage, isReload });
  if (device) holdLocalIdClaim(id, { localStorage, target });
  return { id, device, sessionStorage, leave: () => target.dispatchEvent(new Event('pagehide')) };
}

test('each tab has a name of its own and keeps it when reloaded, and the first has the name of the device', () => {
  const first = openTab();
  const second = openTab();
  expect(first).toMatchObject({ id: expect.stringMatching(/^p[0-9a-z]{8}$/), device: true });
  expect(second.device).toBe(false);
  expect(second.id).not.toBe(first.id);
  first.leave();
  expect(openTab(first.sessionStorage, true).id).toBe(first.id);
  expect(openTab(second.sessionStorage, true).id).toBe(second.id);
});

test('a copy of a tab brings its storage along and still gets a name of its own', () => {
  const first = openTab();
  const second = openTab();
  const copies = [first, second].map(({ sessionStorage }) => openTab(makeStore(...sessionStorage.texts)));
  expect(new Set([first, second, ...copies].map(({ id }) => id)).size).toBe(4);
});

test('a closed tab gives the name of the device back at once, a killed one after a while', () => {
  const first = openTab();
  first.leave();
  const { id } = openTab();
  expect(id).toBe(first.id);
  vi.clearAllTimers();
  vi.advanceTimersByTime(74_000);
  expect(openTab().device).toBe(false);
  vi.advanceTimersByTime(2000);
  expect(openTab().id).toBe(id);
});

test('in an app the name is always that of the device; without storage it lasts for the run', () => {
  const { id } = openTab();
  expect(chooseLocalPeerId({ localStorage, shared: false })).toEqual({ id, device: true });
  const full = { ...makeStore(), setItem: () => expect.fail('full') };
  expect(chooseLocalPeerId({ localStorage: full, sessionStorage: full }).device).toBe(false);
});
