/** The conditions that weather services tell by a code, with their text and picture. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import type { weatherIcons } from './weather-icons';

/**
 * The names come from the keys of the drawings, so a row below with an icon that has no drawing
 * does not compile.
 */
type WeatherIcon = keyof typeof weatherIcons;
type Condition = { text: string; icon: WeatherIcon };

/** Each with the codes of the World Meteorological Organization that it stands for. */
const conditions: [codes: number[], text: string, icon: WeatherIcon][] = [
  [[0], markForTranslation('Clear sky'), 'sun'],
  [[1], markForTranslation('Mostly clear'), 'sun'],
  [[2], markForTranslation('Partly cloudy'), 'partly'],
  [[3], markForTranslation('Overcast'), 'cloud'],
  [[45], markForTranslation('Fog'), 'fog'],
  [[48], markForTranslation('Rime fog'), 'fog'],
  [[51, 53, 55], markForTranslation('Drizzle'), 'rain'],
  [[56, 57], markForTranslation('Freezing drizzle'), 'rain'],
  [[61, 63], markForTranslation('Rain'), 'rain'],
  [[65], markForTranslation('Heavy rain'), 'rain'],
  [[66, 67], markForTranslation('Freezing rain'), 'rain'],
  [[71, 73], markForTranslation('Snow'), 'snow'],
  [[75], markForTranslation('Heavy snow'), 'snow'],
  [[77], markForTranslation('Snow grains'), 'snow'],
  [[80, 81], markForTranslation('Showers'), 'rain'],
  [[82], markForTranslation('Violent showers'), 'rain'],
  [[85, 86], markForTranslation('Snow showers'), 'snow'],
  [[95, 96, 99], markForTranslation('Thunderstorm'), 'storm'],
];
/**
 * Gives each code its own entry: the row for 51, 53 and 55 becomes three entries with the same
 * text and icon. A code put into two rows would silently take the later one.
 */
const weatherCodes = new Map<number, Condition>(
  conditions.flatMap(([codes, text, icon]) => codes.map((code) => [code, { text, icon }] as const)),
);

/**
 * Translates at the time of the call, since the table holds the text merely marked for
 * translation. After a change of language the text has to be asked for again. An unknown code
 * gives a dash.
 */
export function weatherConditionText(code: number): string {
  const condition = weatherCodes.get(code);
  return condition ? translateText(condition.text) : '—';
}

/**
 * An unknown code gets the plain cloud, although its text is a dash.
 */
export const weatherIconName = (code: number): WeatherIcon => weatherCodes.get(code)?.icon ?? 'cloud';

/** The symbols of the second forecast service, without the time of day. */
const forecastSymbolCodes = new Map([
  ['clearsky', 0],
  ['fair', 1],
  ['partlycloudy', 2],
  ['cloudy', 3],
  ['fog', 45],
  ['lightrain', 61],
  ['rain', 63],
  ['heavyrain', 65],
  ['lightrainshowers', 80],
  ['rainshowers', 80],
  ['heavyrainshowers', 82],
  ['lightsleet', 66],
  ['sleet', 66],
  ['heavysleet', 67],
  ['lightsleetshowers', 66],
  ['sleetshowers', 66],
  ['heavysleetshowers', 67],
  ['lightsnow', 71],
  ['snow', 73],
  ['heavysnow', 75],
  ['lightsnowshowers', 85],
  ['snowshowers', 85],
  ['heavysnowshowers', 86],
]);

/**
 * Cuts off the time of day and looks up the rest: 'rainshowers_day' becomes 'rainshowers' and
 * gives 80. A name outside the table gives 95 if it mentions thunder, else 3, which is overcast.
 */
export function weatherCodeOfSymbol(symbol: string): number {
  const name = symbol.replace(/_(day|night|polartwilight)$/, '');
  // The operator must be `??`: 'clearsky' has the code 0, which `||` would take for missing and
  // turn into overcast.
  return forecastSymbolCodes.get(name) ?? (name.includes('thunder') ? 95 : 3);
}
