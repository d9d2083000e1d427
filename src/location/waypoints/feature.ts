/** Markers at an averaged position or with a photo, and the position as a text for others. */
export { startAverageWaypoint } from './average-waypoint';
export { startPhotoWaypoint } from './photo-waypoint';
export { shareFieldLocation } from './share-location';
