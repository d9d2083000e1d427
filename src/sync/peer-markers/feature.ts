/** The team on the map. */
export { showPeersOnMap as start } from './peer-markers';
