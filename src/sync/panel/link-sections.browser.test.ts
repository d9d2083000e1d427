import { expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import type { UsbSerialPlugin } from '../../core/host-plugins';
import frames from '../../testing/tak-frames.json';
import { teamEvents } from '../links/team-events';
import { renderLinkSections } from './link-sections';

/** An adapter on which a detector talks at this speed. */
function makePlugin(speed: number): UsbSerialPlugin {
  let hear = (_event: { data: string }): void => {};
  return {
    addListener: (async (event, listener) => {
      if (event === 'data') hear = listener as typeof hear;
      return { remove: async () => {} };
    }) as UsbSerialPlugin['addListener'],
    listDevices: async () => ({ devices: [{ deviceId: 1 }] }),
    open: async ({ baudRate }) => {
      if (baudRate === speed) hear({ data: btoa(frames.person.xml) });
      return {};
    },
    write: async () => {},
    close: async () => {},
  };
}

test('a search for a detector says so, can be cancelled, and tells the speed that it found', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  setHost({ kind: 'android', usbSerial: makePlugin(115_200) });
  document.body.innerHTML = '<div id="syncLinks"></div>';
  teamEvents.status.add(renderLinkSections);
  renderLinkSections();
  const section = document.querySelector('#syncAtakSection') as HTMLElement;
  const press = (label: string) =>
    [...section.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === label)?.click();

  press('Connect USB / Serial');
  expect(section.querySelector('[aria-busy="true"]')?.textContent).toContain('Auto-detecting ATAK/soRD USB serial…');
  press('Cancel');
  await expect.poll(() => section.querySelector('[aria-busy="true"]')).toBeNull();

  press('Connect USB / Serial');
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(2500);
    expect(section.textContent).toContain('Direct ATAK/soRD serial connected at 115200 baud');
  });
});
