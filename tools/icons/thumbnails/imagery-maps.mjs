/** Satellite and aerial imagery, by the file of its picture. */
import { drawCityGlow } from './map-marks.mjs';
import {
  cased,
  imageryRoads,
  imageryTown,
  mountains,
  name,
  naturalImagery,
  plain,
  townAndLake,
  townClose,
  wholeCoast,
} from './style-parts.mjs';

/**
 * Each key is also the path of the written picture below the layers folder. `imagery` makes the
 * painter use its photographic colouring, which needs forest, field, bare, snow, shallow and deep
 * as six-digit hex colours, since it calculates with them. Colours of ways go straight to the
 * canvas and may be any CSS colour, as the translucent motorway shows. A way without an entry is
 * not drawn, and `river` also styles the upper river and the creek. A larger span shows more land:
 * 360 units on 256 pixels give about 0.71 pixels a unit.
 */
export const imageryMaps = {
  'base/satellite': { view: wholeCoast, imagery: naturalImagery, ways: { river: plain('#2c5a66', 3) } },
  'base/usgs_imagery': {
    view: townAndLake,
    imagery: {
      ...naturalImagery,
      forest: '#4a5a3a',
      field: '#a8a276',
      bare: '#b09a78',
      shallow: '#5a7f80',
      deep: '#2c4c58',
    },
    town: imageryTown,
    ways: imageryRoads('#d6cfbf'),
  },
  'base/usgs_imagery_topo': {
    view: townAndLake,
    imagery: {
      ...naturalImagery,
      forest: '#4a5a3a',
      field: '#a8a276',
      bare: '#b09a78',
      shallow: '#5a7f80',
      deep: '#2c4c58',
    },
    contours: { step: 50, width: 1.4, ink: '#f3d9a0', index: true },
    town: imageryTown,
    ways: {
      ...imageryRoads('#ffffff'),
      motorway: cased('#e4483c', '#ffffff', 6),
      road: cased('#ffffff', '#5b4a3a', 4),
    },
  },
  'base/firefly_imagery': {
    view: wholeCoast,
    imagery: {
      forest: '#2b3338',
      field: '#4d555a',
      bare: '#5b6165',
      snow: '#a9b2b8',
      shallow: '#22343f',
      deep: '#0d1a24',
    },
    ways: { river: plain('#1d2c36', 3), motorway: plain('rgb(255 214 130 / 0.55)', 3) },
    extra: drawCityGlow,
  },
  'base/vt_satellite': {
    view: mountains,
    imagery: { ...naturalImagery, forest: '#3d5632', field: '#93a062', shallow: '#2f8fa0', deep: '#1f6f86' },
    ways: { river: plain('#3f8f9a', 4) },
  },
  'base/sentinel2': {
    view: { x: -90, y: -40, span: 360 },
    imagery: {
      ...naturalImagery,
      forest: '#3f6b2c',
      field: '#a9b85c',
      bare: '#b59a6a',
      shallow: '#35a3ab',
      deep: '#0f4a78',
    },
  },
  'base/google_satellite': {
    view: townClose,
    imagery: { ...naturalImagery, forest: '#2f4a2b', field: '#7d8f52', shallow: '#3a7078' },
    town: { ground: '#8d887c', street: '#5f5d59', streetWidth: 7, building: '#ece5d8' },
    ways: {
      river: plain('#2f5d64', 11),
      road: plain('#6a6863', 7),
      sideRoad: plain('#6a6863', 7),
      motorway: cased('#77756f', '#a8a498', 12),
    },
  },
  'base/google_hybrid': {
    view: townClose,
    imagery: { ...naturalImagery, forest: '#2f4a2b', field: '#7d8f52', shallow: '#3a7078' },
    town: { ground: '#8d887c', street: '#f4f1ea', streetWidth: 5, building: '#cfc8ba' },
    ways: {
      river: plain('#2f5d64', 11),
      road: cased('#ffffff', '#6b6b6b', 8),
      sideRoad: cased('#ffffff', '#6b6b6b', 8),
      motorway: cased('#ffd34d', '#8a6a10', 14),
    },
    labels: [name('town', 'Tarn', '#ffffff', '#1c1c1c', { size: 44 })],
  },
};
