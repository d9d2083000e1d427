/** What users should know of each provider before they get a key there. The map itself doesn't need it. */
import { translateOnRead } from '../../core/i18n/translation';
import type { ProviderId } from './provider-table';

/**
 * The declared type has an entry for each ProviderId, so a provider added to that union needs a
 * note here too. The key prompt puts the note between the sentence on how the key is kept and the
 * address where one can be had, so it should read well as a paragraph of its own. Look a note up
 * when it is shown, as describeKey does, and don't keep a copy: the texts go through
 * translateOnRead.
 */
export const keyNotes: Readonly<Record<ProviderId, string>> = translateOnRead({
  google:
    "Enable the Map Tiles API in the key's Google Cloud project. Google needs a billing account on that project and bills only past its free monthly allowance. Google's demo keys do not include the Map Tiles API, so they cannot load map tiles.",
  bing: 'Microsoft stopped issuing new Bing Maps keys to most accounts; existing Enterprise keys keep working. Bing imagery also comes through Cesium ion with a free account.',
  azure: 'Create an Azure Maps account, then copy its primary key from Authentication.',
  ion: "A free Cesium ion account's default token opens Bing Maps imagery and Google Maps 2D.",
  mapbox: "Your default public token works. Free up to Mapbox's monthly allowance.",
  maptiler: 'The free plan covers non-commercial use.',
  here: 'Create an app, then an API key under its credentials.',
  tomtom: 'Create an app; its key includes the Map Display API.',
  stadia: 'Create a property and copy its API key. Free for non-commercial use.',
  thunderforest: 'The free Hobby Project plan includes a key.',
  os: 'Add the OS Maps API to a project. Great Britain only; the free plan covers zooms up to 16.',
});
