/** Hazards of the moment and boundaries that don't change, each loaded when its overlay is put on the map. */
import { translatePlural, translateText } from '../../core/i18n/translation';
import { isProviderBusy, logUnlessBusy } from '../../core/service-requests';
import { showToast } from '../../ui/toasts';
import { warnOfOverlay } from '../service-failure';
import {
  avalancheStyle,
  dangerLevel,
  earthquakeStyle,
  huntUnitStyle,
  reservationStyle,
  wildfireStyle,
} from './feed-styles';
import { type Feed, loadFeed } from './load-feed';

/**
 * The reuse times below are multiples of this: 5 * minute is 300,000 ms and 10 * minute is 600,000
 * ms.
 */
const minute = 60_000; // ms

/**
 * The "100 ac" in both texts repeats the filter poly_GISAcres > 100 in the path of the wildfire
 * entry in the overlay table. Change the two together, or the toast tells a wrong limit. That
 * query also asks for at most 600 records, so the count is of what was loaded.
 */
const wildfires: Feed = {
  reuse: 5 * minute,
  style: wildfireStyle,
  tell({ length }) {
    const message = translatePlural(
      '{length} active wildfire (>100 ac) loaded',
      '{length} active wildfires (>100 ac) loaded',
      length,
      { length },
    );
    showToast(message, 2500);
  },
  tellFailure(error) {
    console.warn('[wildfire] load failed', error);
    warnOfOverlay('wildfire', translateText('Could not load wildfire perimeters (offline?)'), 3500);
  },
};

const earthquakes: Feed = {
  reuse: 5 * minute,
  style: earthquakeStyle,
  tell({ length }) {
    const message = translatePlural(
      '{length} earthquake in the last 24 h',
      '{length} earthquakes in the last 24 h',
      length,
      { length },
    );
    showToast(message, 2500);
  },
  // A busy provider gets a text of its own, since trying again in a minute can help there; other
  // errors are put down to a missing network. The error goes through logUnlessBusy here and not
  // straight to the console as in the other feeds.
  tellFailure(error) {
    logUnlessBusy(error, 'earthquakes-load');
    warnOfOverlay(
      'earthquakes',
      isProviderBusy(error)
        ? translateText('The earthquake feed is busy, try again in a minute')
        : translateText('Could not load earthquakes (offline?)'),
      3500,
    );
  },
};

const avalancheZones: Feed = {
  reuse: 10 * minute,
  style: avalancheStyle,
  tell(zones) {
    // GeoJSON allows null properties, hence the empty object. Zones with levels 0, 2 and 3 give n
    // = 2. With n = 0, whether the zones are unrated or the list is empty, the off-season text is
    // shown.
    const n = zones.filter(({ properties }) => dangerLevel(properties ?? {}) > 0).length;
    const message = n
      ? translatePlural('{n} avalanche zone with active ratings', '{n} avalanche zones with active ratings', n, { n })
      : translateText('Avalanche zones loaded (off-season — no active ratings)');
    showToast(message, 3000);
  },
  tellFailure(error) {
    console.warn('[avalanche] load failed', error);
    warnOfOverlay('avalanche', translateText('Could not load avalanche forecast (offline?)'), 3500);
  },
};

/**
 * Boundaries don't go out of date, so the reuse time has no end. Without a `tell` there is no text
 * here for a successful load.
 */
const reservations: Feed = {
  reuse: Number.POSITIVE_INFINITY,
  style: reservationStyle,
  complaint: 'bad reservations data',
  tellFailure(error) {
    console.warn('[reservations] load failed', error);
    warnOfOverlay('reservations', translateText('Could not load tribal land boundaries'), 4000);
  },
};

const huntUnits: Feed = {
  reuse: Number.POSITIVE_INFINITY,
  style: huntUnitStyle,
  complaint: 'bad hunt-units data',
  tellFailure(error) {
    console.warn('[huntUnits] load failed', error);
    warnOfOverlay('huntUnits', translateText('Could not load FWS hunt units'), 4000);
  },
};

/**
 * In these five loaders the first argument is the key of the overlay in the overlay table, and the
 * same key is given to warnOfOverlay above. Keep them alike when one is renamed.
 */
export const loadWildfirePerimeters = (): Promise<void> => loadFeed('wildfire', wildfires);
export const loadEarthquakes = (): Promise<void> => loadFeed('earthquakes', earthquakes);
export const loadAvalancheForecast = (): Promise<void> => loadFeed('avalanche', avalancheZones);
export const loadReservations = (): Promise<void> => loadFeed('reservations', reservations);
export const loadHuntUnits = (): Promise<void> => loadFeed('huntUnits', huntUnits);
