/** Overlays on a faint ground, by the file of their picture. */
import { drawPublicLands, drawStreams, drawTrailMark } from './map-marks.mjs';
import { cased, flat, mountains, plain, wholeCoast } from './style-parts.mjs';

/**
 * Plain data that pairs a pale ground with the overlay's own content, which comes from coloured
 * `ways`, from an `extra` function of map-marks.mjs, or from both. Hillshade has neither: land and
 * sea share one grey, so only the relief, at 1 instead of 0.35 to 0.4, shows any shape.
 */
export const overlayMaps = {
  'overlays/hillshade': { view: { x: 76, y: -20, span: 200 }, land: flat('#c9c9c9'), sea: flat('#c9c9c9'), relief: 1 },
  'overlays/hydrology': {
    view: wholeCoast,
    land: flat('#f1f4f4'),
    sea: flat('#3d8fd1'),
    relief: 0.35,
    coast: '#1c5f9c',
    ways: { river: plain('#1f74bd', 8) },
    extra: drawStreams,
  },
  'overlays/hiking_trails': {
    view: mountains,
    land: flat('#eef0ea'),
    sea: flat('#cfe0e8'),
    forest: '#e0e8d8',
    relief: 0.4,
    ways: {
      trail: cased('#d92f2f', '#ffffff', 9, 5),
      loopTrail: cased('#e8a100', '#ffffff', 9, 5),
      creek: plain('#b8d3e0', 4),
    },
    extra: drawTrailMark,
  },
  'overlays/public_lands_us': {
    view: wholeCoast,
    land: flat('#f3f2ec'),
    sea: flat('#d3e2ea'),
    relief: 0.35,
    extra: drawPublicLands,
  },
};
