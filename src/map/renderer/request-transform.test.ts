import { expect, test } from 'vitest';
import { arcgisDynamicServices, transformMapRequest } from './request-transform';

test('tiles of a known ArcGIS layer become pictures of their areas, all other requests stay as they are', () => {
  arcgisDynamicServices.set('parks', { service: 'https://gis.test/MapServer', layers: 'show:1' });
  const url = new URL(transformMapRequest('arcgisdyn:parks/1/0/1').url);
  expect(url.pathname).toBe('/MapServer/export');
  expect(url.searchParams.get('layers')).toBe('show:1');
  const [west, south, east, north] = (url.searchParams.get('bbox') ?? '')
    .split(',')
    .map((side) => Math.round(Number(side)));
  expect([west, south, east, north]).toEqual([-20037508, -20037508, 0, 0]);
  expect(transformMapRequest('arcgisdyn:parks/1/0/1?time=3600000').url).toBe(`${url}&_ts=3600000`);
  for (const other of ['arcgisdyn:unknown/1/0/1', 'https://tiles.test/1/0/1']) {
    expect(transformMapRequest(other)).toEqual({ url: other });
  }
});
