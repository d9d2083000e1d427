/*
 * Runs the preflight and the recheck on coming back to the app against a fake Android plugin, in a
 * real page so that sheets, banner and visibility events work. Each test describes the device
 * through `useAndroid`, then either calls `preflightLocation` itself or fires `visibilitychange`.
 * The listener must be registered with `followPageVisibility` before `comeBack` has an effect.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { host, setHost } from '../../core/host';
import type { LocationDiagnostics } from '../../core/host-plugins';
import { answerDialog } from '../../testing/dialogs';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { setExternalSource } from './external-source';
import { gps } from './gps-state';
import { permissionFlowLog, preflightLocation } from './preflight';
import { followPageVisibility } from './resume';

const banner = () => document.getElementById('qStatusBanner')?.textContent ?? '';
/**
 * Only the event is sent. The listener acts because the test page itself counts as visible.
 */
const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));

/**
 * By default the system refuses. The diagnostics stay as given whatever `ask` answers, so a
 * request never changes what the device reports.
 */
function useAndroid(device: LocationDiagnostics, ask = vi.fn(async () => ({ granted: false }))) {
  const { plugin } = fakeLocationPlugin({ diagnostics: async () => ({ ...device }), requestLocationPermissionOs: ask });
  setHost({ kind: 'android', location: plugin });
  return ask;
}

beforeEach(() => document.body.replaceChildren());

// The second call gets the promise of the first, so one answered sheet settles both.
test('two who start at once share the question, and the sheet after a refusal', async () => {
  const ask = useAndroid({ servicesEnabled: true });
  const results = Promise.all([preflightLocation(), preflightLocation()]);
  expect(await answerDialog('Close')).toContain('Location permission needed');
  expect(await results).toMatchObject([{ ok: false, reason: 'denied' }, { reason: 'denied' }]);
  expect(ask).toHaveBeenCalledOnce();
});

test('a system dialog that is open already is no refusal', async () => {
  useAndroid({ servicesEnabled: true }, vi.fn().mockRejectedValue({ code: 'BUSY', message: 'x' }));
  expect(await preflightLocation()).toMatchObject({ ok: false, reason: 'busy' });
  expect(permissionFlowLog().at(-1)).toBe('os ask FAILED: code=BUSY → busy');
});

// Coming back clears the note that the precise location was asked for, hence two requests after
// three preflights.
test('the precise location is asked for once, until the user comes back to the app', async () => {
  followPageVisibility();
  const ask = useAndroid({ coarse: true, servicesEnabled: true });
  expect(await preflightLocation()).toMatchObject({ ok: true, path: 'raw' });
  expect(banner()).toContain('Precise location is OFF');
  await preflightLocation();
  expect(ask).toHaveBeenCalledOnce();
  comeBack();
  await preflightLocation();
  expect(ask).toHaveBeenCalledTimes(2);
});

test.each([
  [{ servicesEnabled: true }, 'Location permission needed'],
  [{ fine: true, servicesEnabled: false }, 'Location is turned off'],
])('GPS goes off when %o is found on coming back', async (device, title) => {
  followPageVisibility();
  useAndroid(device);
  gps.gpsMode = 'locked';
  comeBack();
  expect(await answerDialog('Close')).toContain(title);
  expect(gps.gpsMode).toBe('off');
});

// The receiver is checked before the diagnostics, so the plugin isn't even asked.
test('with a receiver, GPS goes on whatever the device has switched off meanwhile', async () => {
  followPageVisibility();
  useAndroid({ servicesEnabled: false });
  const ask = vi.spyOn(host().location as never, 'diagnostics');
  setExternalSource({ isActive: () => true, subscribe: () => () => {} });
  gps.gpsMode = 'locked';
  comeBack();
  expect(ask).not.toHaveBeenCalled();
  expect(gps.gpsMode).toBe('locked');
});
