/** Loads the overlays whose features come from public services. */
export { loadFireHotspots } from './fire-detections';
export {
  loadAvalancheForecast,
  loadEarthquakes,
  loadHuntUnits,
  loadReservations,
  loadWildfirePerimeters,
} from './public-feeds';
