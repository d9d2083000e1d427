/*
 * Checks the calculations behind the wind overlay without a map or a network. They follow the path
 * of the data: the view becomes a grid of samples, the grid a request, and the answer a list of
 * points with their barbs.
 */
import { expect, test } from 'vitest';
import { decomposeWindSpeed } from './wind-barbs';
import { windPointsFromJson, windQueryUrl, windSampleGrid } from './wind-points';

// The columns are the knots, then calm, pennants, fulls, halves and the rounded speed. The rows
// sit at the limits: 7.4 still rounds to 5, while 7.5 rounds to 10.
test.each([
  [2.9, true, 0, 0, 0, 0],
  [3, false, 0, 0, 1, 5],
  [7.4, false, 0, 0, 1, 5],
  [7.5, false, 0, 1, 0, 10],
  [37, false, 0, 3, 1, 35],
  [47.4, false, 0, 4, 1, 45],
  [52.5, false, 1, 0, 1, 55],
  [Number.NaN, true, 0, 0, 0, 0],
])('%s knots are drawn with the right feathers', (speed, calm, pennants, fulls, halves, rounded) => {
  expect(decomposeWindSpeed(speed)).toEqual({ calm, pennants, fulls, halves, rounded });
});

test('the wind is asked for all over the view, in places that exist', () => {
  // The view crosses the 180th meridian, so its east is 202. The 64 cells are 4 degrees wide and 2
  // high.
  const bounds = { getWest: () => 170, getEast: () => 202, getSouth: () => 0, getNorth: () => 16 };
  const samples = windSampleGrid(bounds, 64);
  expect(samples).toHaveLength(64);
  expect([samples[0], samples[63]]).toEqual([
    { lat: 1, lon: 172 },
    { lat: 15, lon: 200 },
  ]);
  // Sample 7 ends the first row at longitude 200, which is asked for as -160. The latitude 91 is
  // held at 90.
  const url = new URL(windQueryUrl([...samples.slice(7, 8), { lat: 91, lon: -185 }, { lat: 12.300001, lon: 1 }]) ?? '');
  expect(url.searchParams.get('latitude')).toBe('1,90,12.3');
  expect(url.searchParams.get('longitude')).toBe('-160,175,1');
});

test('an answer gives a point for each place with wind, also when there is one place', () => {
  const place = (speed: unknown, direction: unknown) => ({
    latitude: 46,
    longitude: 7,
    current: { wind_speed_10m: speed, wind_direction_10m: direction, wind_gusts_10m: null },
  });
  const listWind = (answer: unknown) => windPointsFromJson(answer).features.map(({ properties }) => properties);
  // 2.6 knots count as calm though they are shown as 3. The other four places lack a direction, a
  // speed or everything.
  expect(listWind([place(2.6, -90), place(12, null), place('', 5), { latitude: 46 }, null])).toEqual([
    { knots: 3, gust: null, dir: -90, rotation: 270, color: '#38bdf8', calm: true, icon: 'wind-calm', rounded: 0 },
  ]);
  expect(listWind(place(35, 725))).toMatchObject([{ rotation: 5, color: '#fb923c', icon: 'wind-35' }]);
  expect(listWind('busy')).toEqual([]);
});
