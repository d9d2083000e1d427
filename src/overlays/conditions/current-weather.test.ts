import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { answerRequests } from '../../testing/elevation';
import { fetchCurrentWeather, formatTemperature, summarizeWeather, weatherSubText } from './current-weather';

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue());

const describeWeather = async (): Promise<string> => {
  const reading = await fetchCurrentWeather(45, -122.6849);
  return `${formatTemperature(reading)} ${weatherSubText(summarizeWeather(reading))}`;
};

const fromNorway = (symbol?: string) => ({
  properties: {
    timeseries: [
      {
        data: {
          instant: { details: { air_temperature: -2.5, wind_speed: 10 } },
          next_6_hours: symbol && { summary: { symbol_code: symbol } },
        },
      },
    ],
  },
});

test('the weather comes in the units of the user, who tells the service no more than the rough place', async () => {
  const asked = answerRequests(({ searchParams }) => ({
    current: {
      temperature_2m: searchParams.get('temperature_unit') === 'celsius' ? 5 : 41,
      wind_speed_10m: 12.4,
      weather_code: 80,
    },
  }));
  expect(await describeWeather()).toBe('41°F Showers · 12 mph');
  settings.distUnit = 'metric';
  expect(await describeWeather()).toBe('5°C Showers · 12 km/h');
  expect(asked[0].search).toContain('?latitude=45.000&longitude=-122.685&');
});

test.each([
  ['lightrainshowers_day', 'Showers'],
  ['sleetandthunder_night', 'Thunderstorm'],
  [undefined, 'Overcast'],
])('the second service answers when the first has no data: its symbol %s is "%s"', async (symbol, text) => {
  answerRequests(({ pathname }) => (pathname === '/v1/forecast' ? { current: null } : fromNorway(symbol)));
  settings.distUnit = 'metric';
  expect(await describeWeather()).toBe(`-2°C ${text} · 36 km/h`);
});

test('it fails when neither service has an answer', async () => {
  answerRequests(({ pathname }) => (pathname === '/v1/forecast' ? undefined : {}));
  await expect(fetchCurrentWeather(45, 7)).rejects.toThrow('no data');
});
