/** Sea charts, by the file of their picture. Depths in metres open the colour stops. */
import { drawSeamarks, drawSoundings } from './map-marks.mjs';
import { flat, openSea } from './style-parts.mjs';

/**
 * Plain data in which the stops of `land` and `sea` begin at 0 and rise. Two charts darken with
 * depth, while `base/noaa_enc` runs the other way: from 190 m its sea is nearly white. The overlay
 * entry has a flat sea without contours, which leaves the picture to its seamarks.
 */
export const seaMaps = {
  'base/esri_ocean': {
    view: openSea,
    land: [
      [0, '#e9e5d6'],
      [900, '#d8d2bf'],
    ],
    relief: 0.5,
    seaRelief: true,
    sea: [
      [0, '#bfe3f2'],
      [60, '#8cc7e6'],
      [200, '#5b9fd0'],
      [420, '#3a78b4'],
    ],
  },
  'base/emodnet_bathy': {
    view: openSea,
    land: flat('#d5d5d0'),
    relief: 0.35,
    seaRelief: true,
    coast: '#4a4a4a',
    sea: [
      [0, '#f7e08a'],
      [40, '#9fdc8c'],
      [110, '#43c0b0'],
      [210, '#2b86c9'],
      [380, '#3a3a9c'],
    ],
    depthContours: { step: 60, width: 1, ink: '#2a3f66' },
  },
  'base/noaa_enc': {
    view: openSea,
    land: flat('#e8d9a0'),
    coast: '#4a4536',
    seaBands: true,
    sea: [
      [0, '#61b0dc'],
      [40, '#8ecbe8'],
      [100, '#c3e4f2'],
      [190, '#f4fafc'],
    ],
    depthContours: { step: 60, width: 1.4, ink: '#6f8ea0' },
    town: { building: '#8a7a4a' },
    // `extra` holds a single function, so this one joins two. `drawSoundings` first takes an ink
    // and returns the drawing function; the seamarks come second to lie over the numbers.
    extra: (context, place) => {
      drawSoundings('#35424c')(context, place);
      drawSeamarks(context, place);
    },
  },
  'overlays/openseamap_overlay': {
    view: { x: -30, y: 128, span: 116 },
    land: flat('#f4f1e6'),
    sea: flat('#d9ebf3'),
    coast: '#a8b8bd',
    extra: drawSeamarks,
  },
};
