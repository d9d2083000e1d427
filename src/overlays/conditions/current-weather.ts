/** The weather at a place now, from the first of two forecast services that answers. */
import type { LatLng } from '../../core/geo/lat-lng';
import { fetchJsonWithTimeout } from '../../core/service-requests';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { weatherCodeOfSymbol, weatherConditionText, weatherIconName } from './weather-codes';
import { weatherIcon } from './weather-icons';

export type WeatherReading = {
  c: {
    /** In °F when imperial, else in °C. */
    temperature_2m: number;
    /** In mph when imperial, else in km/h. */
    wind_speed_10m: number;
    weather_code: number;
  };
  imperial: boolean;
};

/** Enough for a forecast, and no more than it needs to know about the user. */
export const toForecastPlace = (degrees: number): string => degrees.toFixed(3);

/** Fails when neither service answers. */
export async function fetchCurrentWeather(lat: number, lng: number): Promise<WeatherReading> {
  const imperial = settings.distUnit !== 'metric';
  const place = { lat, lng };
  try {
    return { c: await askOpenMeteo(place, imperial), imperial };
  } catch (error) {
    console.warn('[weather]', error);
    return { c: await askMetNorway(place, imperial), imperial };
  }
}

async function askOpenMeteo({ lat, lng }: LatLng, imperial: boolean): Promise<WeatherReading['c']> {
  const query = new URLSearchParams({
    latitude: toForecastPlace(lat),
    longitude: toForecastPlace(lng),
    current: 'temperature_2m,weather_code,wind_speed_10m',
    temperature_unit: imperial ? 'fahrenheit' : 'celsius',
    wind_speed_unit: imperial ? 'mph' : 'kmh',
  });
  const answer = await fetchJsonWithTimeout(`${services.openMeteo}/v1/forecast?${query}`, 8000);
  const { current } = answer as { current?: WeatherReading['c'] };
  if (typeof current?.temperature_2m !== 'number') throw new Error('no data');
  return current;
}

type MetForecast = {
  properties?: {
    timeseries?: {
      data?: {
        instant?: { details?: { air_temperature?: number; wind_speed?: number } };
        next_1_hours?: { summary?: { symbol_code?: string } };
        next_6_hours?: { summary?: { symbol_code?: string } };
      };
    }[];
  };
};

async function askMetNorway({ lat, lng }: LatLng, imperial: boolean): Promise<WeatherReading['c']> {
  const query = new URLSearchParams({ lat: toForecastPlace(lat), lon: toForecastPlace(lng) });
  const address = `${services.metNorway}/weatherapi/locationforecast/2.0/compact?${query}`;
  const { properties } = (await fetchJsonWithTimeout(address, 10_000)) as MetForecast;
  const data = properties?.timeseries?.[0]?.data;
  const { air_temperature: celsius, wind_speed: metresPerSecond = 0 } = data?.instant?.details ?? {};
  if (typeof celsius !== 'number') throw new Error('no data');
  const symbol = data?.next_1_hours?.summary?.symbol_code ?? data?.next_6_hours?.summary?.symbol_code ?? '';
  return {
    temperature_2m: imperial ? (celsius * 9) / 5 + 32 : celsius,
    wind_speed_10m: metresPerSecond * (imperial ? 2.23694 : 3.6),
    weather_code: weatherCodeOfSymbol(symbol),
  };
}

/** What a second line says of a reading. */
type WeatherSummary = { code: number; wind: number; imperial: boolean };

export const summarizeWeather = ({ c, imperial }: WeatherReading): WeatherSummary => ({
  code: c.weather_code,
  wind: Math.round(c.wind_speed_10m),
  imperial,
});

export const weatherSubText = ({ code, wind, imperial }: WeatherSummary): string =>
  `${weatherConditionText(code)} · ${wind} ${imperial ? 'mph' : 'km/h'}`;

export const formatTemperature = ({ c, imperial }: WeatherReading): string =>
  `${Math.round(c.temperature_2m)}°${imperial ? 'F' : 'C'}`;

export const readingIcon = ({ c }: WeatherReading, size: number) => weatherIcon(weatherIconName(c.weather_code), size);
