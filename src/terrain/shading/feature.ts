/** The shadings of the terrain: slope angle, aspect, sun and shade, and the user's own bands. */
export { editTerrainBands } from './edit-terrain-bands';
export {
  setSunShadeTime,
  setTerrainBands,
  toggleSlopeAngle,
  toggleSlopeAspect,
  toggleSunShade,
  toggleTerrainBands,
} from './slope-layers';
