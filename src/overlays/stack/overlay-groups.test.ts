import { expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { addPageActions } from '../../ui/page-actions';
import { initOverlayLayers } from '../overlay-layers';
import { listOverlayGroups } from './overlay-groups';

test('the overlays that the app and its services can show stand in their groups', () => {
  vi.stubGlobal('navigator', { onLine: true });
  for (const name of ['account', 'tribalLands', 'huntUnits'] as const) services[name] = 'https://a.example';
  initOverlayLayers();
  addPageActions({
    toggleSlopeAngle() {},
    toggleSlopeAspect() {},
    toggleSunShade() {},
    toggleTerrainBands() {},
    toggleUtmGrid() {},
  });
  expect(listOverlayGroups().map(({ label, items }) => [label, items.map(({ key }) => key).join(' ')])).toEqual([
    ['Terrain', 'hillshade usgsShadedRelief usgs3depTint slopeAngle slopeAspect sunShade terrainBands'],
    ['Topographic / Reference', 'utmGrid usgsQuadIndex esriRef'],
    ['Route Discovery', 'publiclands snowPistes'],
    ['Water & marine', 'openseamap usgsHydroCached maritimeLimits usgsWatersheds'],
    ['Weather & hazards', 'nexradRadar smoke wildfire fireHotspots avalanche snowDepth'],
    ['Trails & recreation (US)', 'usfsTrails tnmTrails usfsMvum usfsRecSites'],
    ['Access & transport (US)', 'usfsRoads tnmRoads'],
    ['Land status (US)', 'tnmWilderness'],
    ['Water & hazards (US)', 'femaFlood earthquakes'],
    ['Ground cover (US)', 'nlcdLandCover cdlCropland'],
    ['Field data (US)', 'gnisNames blmPlss nwiWetlands reservations huntUnits'],
  ]);
});
