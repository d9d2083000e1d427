/** Finds places by name, through the deployment's geocoder. */
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { anySignal } from '../../core/older-browsers';
import { services } from '../../core/services';
import { wait } from '../../core/timing';

export type Place = LatLng & { name: string };

const requestInterval = 1000; // ms: public geocoders block apps that ask more often
const answerLimit = 12_000; // ms

const state = moduleState(() => ({
  nextRequest: 0,
  /** By text, for the life of the page: nothing is asked twice. */
  answers: new Map<string, Place[]>(),
}));

/** Fails when there is no usable answer in time, and when the signal ends the search. */
export async function findPlaces(text: string, signal: AbortSignal): Promise<Place[]> {
  const known = state.answers.get(text);
  if (known) return known;
  await wait(state.nextRequest - performance.now());
  signal.throwIfAborted();
  state.nextRequest = performance.now() + requestInterval;

  const query = new URLSearchParams({ q: text, format: 'json', limit: '6' });
  const limits = anySignal(signal, AbortSignal.timeout(answerLimit));
  const response = await fetch(`${services.geocoder}/search?${query}`, { signal: limits });
  if (!response.ok) throw new Error(`geocoder answered ${response.status}`);
  const places = readPlaces(await response.json());
  state.answers.set(text, places);
  return places;
}

function readPlaces(answer: unknown): Place[] {
  if (!Array.isArray(answer)) throw new Error('geocoder answered no list');
  return answer.flatMap((entry) => {
    const place = { name: entry?.display_name, lat: Number.parseFloat(entry?.lat), lng: Number.parseFloat(entry?.lon) };
    const isOnEarth = Math.abs(place.lat) <= 90 && Math.abs(place.lng) <= 180;
    return typeof place.name === 'string' && place.name && isOnEarth ? [place] : [];
  });
}
