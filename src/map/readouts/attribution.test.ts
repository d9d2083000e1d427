/*
 * Checks when Google's credits are asked for and when they are dropped, with fake timers, a
 * stubbed fetch and a map that has only the methods needed here. The container finds no corner, so
 * no button is drawn and the text is read from the catalogue.
 */
import { expect, test, vi } from 'vitest';
import { baseAttributionText, setCurrentBase } from '../basemaps/layer-catalogue';
import { setProviderKey } from '../keyed/provider-keys';
import { type MapView, setCurrentMap } from '../map-view';
import { refreshGoogleAttribution } from './attribution';

test("Google's credits follow the view, and go with its basemap", async () => {
  vi.useFakeTimers();
  const zooms: (string | null)[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname, searchParams } = new URL(address);
    if (pathname.endsWith('createSession')) return Response.json({ session: 's' });
    zooms.push(searchParams.get('zoom'));
    return Response.json({ copyright: `Imagery at ${searchParams.get('zoom')}` });
  });
  await setProviderKey('google', 'key');
  const edge = () => 1;
  const bounds = { getNorth: edge, getSouth: edge, getEast: edge, getWest: edge };
  let zoom = 5;
  setCurrentMap({
    getBounds: () => bounds,
    getZoom: () => zoom,
    getContainer: () => ({ querySelector: () => null }),
  } as unknown as MapView);

  setCurrentBase('googleSatellite');
  // The loop assigns the outer zoom, which getZoom reads. The wait is 700 ms: at 5 and 7 only 600
  // pass, so the first timer is replaced and the last is still pending.
  for (zoom of [5, 6, 7]) {
    refreshGoogleAttribution();
    await vi.advanceTimersByTimeAsync(zoom === 6 ? 700 : 600);
    await vi.dynamicImportSettled();
  }
  expect(zooms).toEqual(['6']);
  expect(baseAttributionText()).toBe('Imagery at 6');

  // Leaving the basemap drops the fetched text, so coming back starts with the general credit.
  setCurrentBase('osm');
  refreshGoogleAttribution();
  setCurrentBase('googleSatellite');
  expect(baseAttributionText()).toBe('© Google');
});
