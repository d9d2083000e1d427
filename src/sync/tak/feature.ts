/** What TAK devices and detectors tell, on the map. The links themselves load when one is opened. */
export { showContactsOnMap as start } from './contact-markers';
