import { expect, test } from 'vitest';
import { type Ground, type Shading, shadePixels } from './shade-pixels';

const size = 256;
const equator: Ground = { z: 12, y: 2048, part: { levels: 0, column: 0, row: 0 } };
const metres = 156543.03392 / 2 ** 12; // of a pixel there

const makeTile = (height: (row: number, column: number) => number, side = size) => ({
  size: side,
  data: Float32Array.from({ length: side * side }, (_, index) => height(Math.floor(index / side), index % side)),
});
/** Rises towards this side of the compass. */
const makePlane = (degrees: number, east: number, south: number) =>
  makeTile((row, column) => (column * east + row * south) * metres * Math.tan((degrees * Math.PI) / 180));

const shade = (tile: ReturnType<typeof makeTile>, shading: Shading, ground = equator) => {
  const pixels = shadePixels(tile, ground, shading);
  return (row: number, column: number) => [...pixels.subarray((row * size + column) * 4).subarray(0, 4)];
};
const clear = [0, 0, 0, 0];
const angle: Shading = { kind: 'angle', palette: 'color' };
const aspect: Shading = { kind: 'aspect', palette: 'color' };

test.each([
  [0, clear],
  [26.9, clear],
  [27.1, [255, 255, 0, 110]],
  [30.1, [255, 165, 0, 140]],
  [45.9, [255, 40, 40, 160]],
  [46.1, [200, 0, 200, 160]],
  [59.9, [90, 130, 255, 160]],
  [60.1, [150, 150, 150, 170]],
])('ground of %s° is coloured by its steepness, up to the edge of the tile', (degrees, color) => {
  const pixelAt = shade(makePlane(degrees, 0.6, -0.8), angle);
  expect([pixelAt(100, 100), pixelAt(0, 0), pixelAt(255, 100)]).toEqual([color, color, color]);
});

test.each([0, 0.3])('in red light steeper ground is always brighter, on a map of brightness %s', (map) => {
  const brightness = [20, 28, 32, 40, 48, 55, 62].map((degrees) => {
    const [red, green, blue, alpha] = shade(makePlane(degrees, 1, 0), { kind: 'angle', palette: 'redLight' })(9, 9);
    expect([green, blue]).toEqual([red, red]);
    return map + (red / 255 - map) * (alpha / 255);
  });
  const steps = brightness.slice(1).map((value, index) => value - brightness[index]);
  expect(Math.min(...steps)).toBeGreaterThan(0.05);
});

test.each([
  ['north', 0, 1, [70, 120, 235, 150]],
  ['north-east', -0.7, 0.7, [40, 180, 200, 150]],
  ['east', -1, 0, [60, 195, 85, 150]],
  ['south', 0, -1, [235, 70, 60, 150]],
  ['west', 1, 0, [180, 90, 215, 150]],
])('a slope that falls towards the %s faces there', (_side, east, south, color) => {
  expect(shade(makePlane(30, east, south), aspect)(100, 100)).toEqual(color);
  expect(shade(makePlane(9, east, south), aspect)(100, 100)).toEqual(clear);
});

test('higher zooms and latitudes have smaller pixels, so the same heights are steeper', () => {
  const plane = makePlane(20, 1, 0);
  expect(shade(plane, angle, { ...equator, z: 13, y: 4096 })(9, 9)).toEqual([255, 40, 40, 160]); // 36°
  expect(shade(plane, angle, { ...equator, y: 1300 })(9, 9)).toEqual([255, 165, 0, 140]); // at 55° north
});

test('a tile cut out of a coarser one continues its neighbours', () => {
  const hills = makeTile((row, column) => 3000 * Math.sin(row / 20) * Math.cos(column / 30), 512);
  const whole = shade(hills, angle);
  const part = shade(hills, angle, { ...equator, part: { levels: 2, column: 3, row: 1 } });
  for (const [row, column] of [
    [0, 0],
    [7, 255],
    [255, 100],
  ]) {
    expect(part(row, column)).toEqual(whole(64 + Math.floor(row / 4), 192 + Math.floor(column / 4)));
  }
});

const sunAt = (altitudeDeg: number, azimuthDeg: number): Shading => ({ kind: 'sun', sun: { altitudeDeg, azimuthDeg } });
const lit = [255, 205, 40, 130];
const dark = [40, 80, 190, 150];

test.each([
  ['north', 0, -1, 0],
  ['east', 90, 0, 1],
  ['south', 180, 1, 0],
  ['west', 270, 0, -1],
])('a wall to the %s throws a shadow as long as the sun’s height makes it', (_side, azimuth, rows, columns) => {
  const wall = makeTile((row, column) => ((row - 128) * rows + (column - 128) * columns === 60 ? 20 * metres : 0));
  const pixelAt = shade(wall, sunAt(45, azimuth));
  const away = (steps: number) => pixelAt(128 + rows * (60 - steps), 128 + columns * (60 - steps));
  expect([away(18), away(22), away(-10)]).toEqual([dark, lit, lit]);
});

test('slopes that face away from a low sun are dark, and after sunset it is night', () => {
  const toWest = makePlane(20, 1, 0);
  expect(shade(toWest, sunAt(10, 90))(99, 99)).toEqual(dark);
  expect(shade(toWest, sunAt(10, 270))(99, 99)).toEqual(lit);
  expect(shade(toWest, sunAt(0, 270))(99, 99)).toEqual([20, 30, 70, 170]);
});

test('the first band that holds the value colours it', () => {
  const stairs = makeTile((_row, column) => column * 10);
  const bands = [
    { min: 100, max: 200, color: '#0a0B0c' },
    { min: 150, max: 300, color: '#ffffff' },
  ];
  const pixelAt = shade(stairs, { kind: 'bands', bands: { variable: 'elevation', bands } });
  const white = [255, 255, 255, 150];
  expect([9, 10, 19, 20, 30].map((column) => pixelAt(0, column))).toEqual([
    clear,
    [10, 11, 12, 150],
    [10, 11, 12, 150],
    white,
    clear,
  ]);
});

test('unknown heights stay clear, whatever is shown', () => {
  const hole = makeTile(() => Number.NaN);
  for (const shading of [angle, aspect, sunAt(40, 180)]) expect(shade(hole, shading)(5, 5)).toEqual(clear);
});
