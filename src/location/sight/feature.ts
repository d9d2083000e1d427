/** Bearing lines from the compass. */
export { bhShoot, bhToggleUnit, closeBearingTool, openBearingTool } from './bearing-sight';
export { startBearingFromHeading } from './heading-line';
