/** What is at a point: where it is and how high, its weather, its sun, moon and tide. */
export { activatePointInfo, closePointInfo, exitPointInfo, showPointInfo } from './point-info';
