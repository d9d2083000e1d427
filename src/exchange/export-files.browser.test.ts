import { expect, test, vi } from 'vitest';
import { addMapObject } from '../objects/store/local-changes';
import { exportGPX, exportMap } from './export-files';

test('a backup says how many items it lacks', async () => {
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  const message = () => document.getElementById('qStatusBanner')?.textContent;
  const latlng = { lat: 46.5, lng: 8 };
  addMapObject({ type: 'marker', latlng });
  await exportMap();
  expect(message()).toBeUndefined();
  for (const type of ['circle', 'waypoint']) addMapObject({ type, latlng });
  await exportGPX();
  expect(message()).toMatch(/^2 items aren’t in the file/);
});
