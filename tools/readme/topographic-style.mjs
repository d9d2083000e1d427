/** The manner of the topographic map in the pictures. */
import { topoMap } from '../icons/thumbnails/style-parts.mjs';

export const topographicMap = (view) =>
  topoMap({
    view,
    land: [
      [0, '#e8f0cf'],
      [300, '#f4efd2'],
      [900, '#f1e4c8'],
      [1500, '#ffffff'],
    ],
    water: '#8fc7e0',
    forest: '#c3dcae',
    relief: 0.5,
    contours: { step: 25, width: 0.8, ink: '#b9733a', index: true },
    major: '#e4572e',
    majorEdge: '#7c2414',
    minor: '#ffe06b',
    minorEdge: '#7a6a45',
  });
