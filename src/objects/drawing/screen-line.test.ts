import { expect, test } from 'vitest';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { simplifyStroke } from './screen-line';

/** A map on which a degree is a pixel. */
const showPixelMap = () => setCurrentMap({ project: ([x, y]: [number, number]) => ({ x, y }) } as unknown as MapView);

const toPoints = (pairs: [lng: number, lat: number][]) => pairs.map(([lng, lat]) => ({ lat, lng }));

// Each row holds a name, the stroke and what should remain. In the second, [20, 0] is about 14
// from the diagonal and splits the line; [10, 0.5] is then only 0.5 off and goes.
test.each<[string, [number, number][], [number, number][]]>([
  [
    'a trembling line becomes straight',
    [
      [0, 0],
      [10, 1.5],
      [20, -1.5],
      [30, 0],
    ],
    [
      [0, 0],
      [30, 0],
    ],
  ],
  [
    'corners stay',
    [
      [0, 0],
      [10, 0.5],
      [20, 0],
      [20, 10],
      [20, 20],
    ],
    [
      [0, 0],
      [20, 0],
      [20, 20],
    ],
  ],
  [
    'a loop that ends where it began stays',
    [
      [0, 0],
      [10, 0],
      [10, 10],
      [0, 0],
    ],
    [
      [0, 0],
      [10, 0],
      [10, 10],
      [0, 0],
    ],
  ],
  [
    'a point beyond the end of the line stays',
    [
      [0, 0],
      [30, 0],
      [20, 0],
    ],
    [
      [0, 0],
      [30, 0],
      [20, 0],
    ],
  ],
  [
    'the date line is no corner',
    [
      [170, 0],
      [179, 0],
      [-179, 0],
      [-170, 0],
    ],
    [
      [170, 0],
      [-170, 0],
    ],
  ],
])('%s', (_name, stroke, simplified) => {
  showPixelMap();
  expect(simplifyStroke(toPoints(stroke))).toEqual(toPoints(simplified));
});
