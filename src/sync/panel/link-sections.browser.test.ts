/*
 * Runs the link sections in a real page against fake hardware and sockets, and checks what the
 * user reads there. Each test opens the page through `showSections`, which also redraws the
 * sections whenever a link tells of a new status, then presses buttons by their label. A fake USB
 * adapter stands in for the cable of a detector, and a fake WebSocket for the ATAK bridge. The
 * last test needs neither, because the user's refusal stops it before a connection is tried.
 */
import { expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import type { UsbSerialPlugin } from '../../core/host-plugins';
import { answerDialog } from '../../testing/dialogs';
import { showPageFrame } from '../../testing/page-frame';
import frames from '../../testing/tak-frames.json';
import { teamEvents } from '../links/team-events';
import { loadSavedSession, saveSyncSession } from '../session/saved-session';
import { connectAtakBridge, sendToAtakBridge } from '../tak/bridge-link';
import { renderLinkSections } from './link-sections';

/** An adapter on which a detector talks at this speed. */
function makePlugin(speed: number): UsbSerialPlugin {
  // Does nothing until a 'data' listener is added, so a port opened too early loses its report.
  let hear = (_event: { data: string }): void => {};
  return {
    addListener: (async (event, listener) => {
      if (event === 'data') hear = listener as typeof hear;
      return { remove: async () => {} };
    }) as UsbSerialPlugin['addListener'],
    listDevices: async () => ({ devices: [{ deviceId: 1 }] }),
    open: async ({ baudRate }) => {
      // The report arrives while the port is still opening, and at the matching speed alone. At
      // other speeds the adapter stays silent, so a search has to go on to the next one.
      if (baudRate === speed) hear({ data: btoa(frames.person.xml) });
      return {};
    },
    write: async () => {},
    close: async () => {},
  };
}

/** Opens the sections. `press` is for the buttons of one. */
function showSections(id: string) {
  showPageFrame();
  teamEvents.status.add(renderLinkSections);
  renderLinkSections();
  const section = document.querySelector(id) as HTMLElement;
  // Looks the buttons up at every press, since a redraw can change them. An unknown label presses
  // nothing.
  const press = (label: string) =>
    [...section.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === label)?.click();
  return { section, press };
}

test('a search for a detector says so, can be cancelled, and tells the speed that it found', async () => {
  // Just these two are faked, so the waits of the search can be skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  setHost({ kind: 'android', usbSerial: makePlugin(115_200) });
  const { section, press } = showSections('#syncAtakSection');
  press('Connect USB / Serial');
  expect(section.querySelector('[aria-busy="true"]')?.textContent).toContain('Auto-detecting ATAK/soRD USB serial…');
  press('Cancel');
  // `runLinkAction` ignores a press while the same work is still busy, so the second search has to
  // wait for the first to end.
  await expect.poll(() => section.querySelector('[aria-busy="true"]')).toBeNull();

  press('Connect USB / Serial');
  await vi.waitFor(async () => {
    // Moves the clock on by 2.5 s per try, until the search has passed the silent speeds and
    // reached 115200.
    await vi.advanceTimersByTimeAsync(2500);
    expect(section.textContent).toContain('Direct ATAK/soRD serial connected at 115200 baud');
  });
});

test('a bridge that the app has found by itself is told of the user once they connect it', async () => {
  class Bridge extends EventTarget {
    readyState = 1;
    onopen = () => {};
    send = (text: string) => void sent.push(text);
    close = () => {};
    constructor() {
      super();
      // Opens on a later timer, once the caller has had time to set `onopen`.
      setTimeout(() => this.onopen());
    }
  }
  const sent: string[] = [];
  vi.stubGlobal('WebSocket', Bridge);
  const { section, press } = showSections('#syncAtakSection');
  await connectAtakBridge('ws://127.0.0.1:4243', { isTrusted: false });
  const tell = () => sendToAtakBridge({ t: 'cot_marker', d: {} });
  // Before the user's consent a message is refused, and the section says why.
  expect([tell(), section.textContent?.includes('only listens')]).toEqual([false, true]);
  press('Connect ATAK Bridge');
  await expect.poll(tell).toBe(true);
  expect(section.textContent).not.toContain('only listens');
});

test('a drone bridge ends a saved session only when the user says so, also while its relay is away', async () => {
  const { section, press } = showSections('#syncDroneSection');
  const saved = { code: 'TEAM', transport: 'lan', bridgeUrl: 'ws://relay' } as const;
  // Saved but never joined, which is how a session looks while its relay is away.
  saveSyncSession({ ...saved, name: 'Ana', role: '', color: '', team: '' });
  (section.querySelector('#syncDroneUrl') as HTMLInputElement).value = 'localhost:1';
  press('Connect WebSocket Drone');
  await answerDialog('cancel', 'takes the place of your team session');
  expect(loadSavedSession()).toMatchObject(saved);
});
