import { expect, test } from 'vitest';
import { type HeightsTile, heightAmongTiles } from './heights';

/** Rises by 100 m from one tile to the next, in pixels of any size. */
const slope = (x: number, size: number): HeightsTile => ({
  size,
  data: Float32Array.from({ length: size ** 2 }, (_, index) => 100 * (x + ((index % size) + 0.5) / size)),
});

test('a slope is even between pixels and over the edge of a tile, also where the neighbour is finer', () => {
  const tiles = [slope(0, 4), slope(1, 4), slope(2, 8)];
  const heightAt = (fx: number) => heightAmongTiles((x) => tiles[x], { fx, fy: 0.5 });
  const places = [0.2, 0.5, 0.97, 1, 1.03, 1.6];
  expect(places.map(heightAt)).toEqual(places.map((fx) => expect.closeTo(100 * fx, 3)));
  expect(Math.abs(heightAt(1.99) - 199)).toBeLessThan(10);
});

test('the ground goes on level where there is no neighbour, and is unknown without a tile', () => {
  const heightAt = (fx: number) => heightAmongTiles((x) => (x === 0 ? slope(0, 4) : null), { fx, fy: 0.5 });
  expect([heightAt(0.99), heightAt(1.01)]).toEqual([87.5, Number.NaN]);
});
