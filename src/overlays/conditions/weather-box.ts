/** The box over the map with the weather near its middle. It follows the map, and keeps quiet while a service is busy. */

import { haversineDistance } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { formatTime } from '../../core/i18n/locale-formatting';
import { onLocaleChange, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { longerPause } from '../../core/service-requests';
import { gps } from '../../location/position/gps-state';
import { currentMap } from '../../map/map-view';
import { draw, nothing } from '../../ui/markup';
import { showToast, showToastIfSlow } from '../../ui/toasts';
import {
  fetchCurrentWeather,
  formatTemperature,
  readingIcon,
  summarizeWeather,
  type WeatherReading,
  weatherSubText,
} from './current-weather';

const firstRefresh = 2500; // ms after the start
const freshness = 300_000;
/** Farther away, the weather is another. */
const reach = 50_000; // metres
const pauseAfterMove = 600;

const state = moduleState(() => ({
  reading: null as WeatherReading | null,
  /** Of the reading. */
  place: '',
  centre: null as LatLng | null,
  readAt: 0,
  /** Counts the refreshes: the answer for an earlier place must not replace that for a later one. */
  refreshes: 0,
  backOff: 0,
  quietUntil: 0,
  /** The last refresh failed: what is shown may no longer be so. */
  hasFailed: false,
  moveTimer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

const isFresh = (): boolean => Date.now() - state.readAt < freshness;

/** `force` asks also where the weather is known, or a service was busy a moment ago. */
export async function refreshWeatherBox(force: boolean): Promise<void> {
  const centre = placeInView();
  if (!centre || !isOnline()) return;
  if (!force && Date.now() < state.quietUntil) {
    showWeather(); // the map may have left the place of the reading
    return;
  }
  const refresh = ++state.refreshes;
  const place = `${centre.lat.toFixed(2)},${centre.lng.toFixed(2)}`;
  if (!force && place === state.place && isFresh()) return;
  try {
    const reading = await fetchCurrentWeather(centre.lat, centre.lng);
    if (refresh !== state.refreshes) return;
    Object.assign(state, { reading, place, centre, readAt: Date.now(), backOff: 0, quietUntil: 0, hasFailed: false });
    void refreshWeatherBox(false); // the map may have moved while the service was to be left alone
  } catch {
    if (refresh !== state.refreshes) return; // `fetchCurrentWeather` has told the console why
    state.backOff = longerPause(state.backOff);
    state.quietUntil = Date.now() + state.backOff;
    state.hasFailed = true;
  }
  showWeather();
}

const placeInView = (): LatLng | undefined => currentMap()?.getCenter().wrap() ?? gps.ownPosition?.getLatLng();

function isFarAway(): boolean {
  const here = placeInView();
  return !here || !state.centre || haversineDistance(here, state.centre) > reach;
}

function showWeather(): void {
  const { reading, readAt, hasFailed } = state;
  if (reading && !(hasFailed && isFarAway())) {
    const text = weatherSubText(summarizeWeather(reading));
    draw('wxIcon', readingIcon(reading, 18));
    write('wxTemperature', formatTemperature(reading));
    write('wxSub', hasFailed ? `${formatTime(readAt)} · ${text}` : text); // an old reading says from when it is
  } else if (hasFailed) {
    draw('wxIcon', nothing);
    write('wxTemperature', '—');
    write('wxSub', translateText('Weather unavailable'));
  }
}

function write(id: string, text: string): void {
  const element = document.getElementById(id);
  if (element) element.textContent = text;
}

export function startWeatherBox(): void {
  setTimeout(refreshWeatherBox, firstRefresh, true);
  setInterval(() => {
    if (!document.hidden) void refreshWeatherBox(true);
  }, freshness);
  const catchUp = () => {
    if (!document.hidden && !isFresh()) void refreshWeatherBox(true);
  };
  document.addEventListener('visibilitychange', catchUp);
  window.addEventListener('online', catchUp);
  currentMap()?.on('moveend', () => {
    clearTimeout(state.moveTimer);
    state.moveTimer = setTimeout(refreshWeatherBox, pauseAfterMove, false);
  });
  onLocaleChange(showWeather);
}

export async function refreshWeather(): Promise<void> {
  if (isOnline()) await showToastIfSlow(translateText('Loading weather…'), refreshWeatherBox(true));
  else showToast(translateText('Weather needs a connection'), { type: 'warn' });
}
