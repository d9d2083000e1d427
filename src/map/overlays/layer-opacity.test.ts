/*
 * Checks that a slider at one half is multiplied into a layer's own opacity whatever its form: a
 * missing value counts as 1, and in zoom curves the outputs are halved while the zoom levels stay.
 */
import { expect, test } from 'vitest';
import { opacityPaint } from './layer-opacity';

test.each([
  ['fill', undefined, 0.5],
  ['fill', 0.4, 0.2],
  [
    'fill',
    {
      stops: [
        [4, 0],
        [6, 1],
      ],
    },
    {
      stops: [
        [4, 0],
        [6, 0.5],
      ],
    },
  ],
  ['line', ['interpolate', ['linear'], ['zoom'], 4, 0, 6, 1], ['interpolate', ['linear'], ['zoom'], 4, 0, 6, 0.5]],
  ['line', ['step', ['zoom'], 0.2, 6, ['get', 'o']], ['step', ['zoom'], 0.1, 6, ['*', ['get', 'o'], 0.5]]],
])('half an overlay’s opacity makes the %s opacity %j into %j', (type, own, expected) => {
  const name = `${type}-opacity`;
  expect(opacityPaint(type, 0.5, { [name]: own })).toEqual({ [name]: expected });
});
