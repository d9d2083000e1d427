/*
 * Opens the real dialog in a browser and reads its text, once with a fake browser geolocation and
 * once with a fake Android plugin. The report and the outcomes are written asynchronously, hence
 * the polling before a text is relied on.
 */
import { beforeEach, expect, test } from 'vitest';
import { setHost } from '../../core/host';
import { fakeGeolocation, fixAt } from '../../testing/geolocation';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { openLocationDiagnostics } from './location-diagnostics';
import { receiveFix } from './own-position';
import { preflightLocation } from './preflight';

const report = () => document.getElementById('locDiagBody')?.textContent ?? '';
const press = (id: string) => document.getElementById(id)?.click();

beforeEach(() => document.body.replaceChildren());

test('in a browser, the report tells of the position, and a try writes above it', async () => {
  const device = fakeGeolocation();
  // A minute old, past the 45 s after which a position is stale.
  receiveFix(fixAt(47, 8, { timestamp: Date.now() - 60_000 }), 'watch');
  receiveFix(fixAt(0, 0), 'watch');
  // Not awaited here, since the promise settles when the dialog closes.
  const closed = openLocationDiagnostics();
  await expect.poll(report).toContain('first run');
  expect(report()).toMatch(/^plugin {6}n\/a \(browser GPS\)$/m);
  expect(report()).toMatch(/^last fix {4}6\d\.\ds ago — STALE, feed has stopped delivering$/m);
  expect(report()).toMatch(/^rejected {4}null-island×1$/m);
  press('locDiagTest');
  // The fake can answer once the button's handler has asked for a position.
  await expect.poll(() => device.reads.length).toBe(1);
  device.answer(fixAt(47.5, 11.25));
  // The newest outcome stands on top, so the result comes above the 'waiting' that was told before
  // it.
  await expect.poll(report).toMatch(/^▸ test →\nOK 47\.50000, 11\.25000 \(±10 m\)\n\n▸ test →\nwaiting/);
  press('locDiagClose');
  await closed;
});

test('in the Android shell, each step of asking for the permission is told', async () => {
  let isAllowed = false;
  const { plugin } = fakeLocationPlugin({
    diagnostics: async () => ({ model: 'X1', fine: isAllowed, coarse: isAllowed, servicesEnabled: true }),
    requestLocationPermissionOs: async () => {
      isAllowed = true;
      return { granted: true };
    },
    // A plain object, no `Error`: the failure must still be told under the step's name.
    enableLocationServices: () => Promise.reject({ code: 'X', message: 'no activity' }),
  });
  setHost({ kind: 'android', location: plugin });
  // Asked before the dialog opens, so that the report has steps to tell of.
  expect(await preflightLocation()).toMatchObject({ ok: true, path: 'raw' });
  void openLocationDiagnostics();
  await expect.poll(report).toContain('os result: granted=true permanent=false');
  press('locDiagEnable');
  await expect.poll(report).toContain('▸ enable location FAILED →');
  press('locDiagClose');
});
