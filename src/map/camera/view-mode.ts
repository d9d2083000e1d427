/** The map is flat or in 3D relief, on a plane or on the globe. These two choices make the four view modes. */
import { getDeviceProfile } from '../../core/device-profile';
import { moduleState } from '../../core/module-state';
import { refreshDesktopState } from '../map-hooks';
import type { MapView } from '../map-view';

export type ViewMode = 'flat' | 'terrain' | 'globe' | 'globe-terrain';
export type ViewModeFlags = { terrain: boolean; globe: boolean };

/** Any other value counts as flat. */
export const getViewModeFlags = (mode: string): ViewModeFlags => ({
  terrain: mode === 'terrain' || mode === 'globe-terrain',
  globe: mode === 'globe' || mode === 'globe-terrain',
});

function modeOf({ terrain, globe }: ViewModeFlags): ViewMode {
  if (globe) return terrain ? 'globe-terrain' : 'globe';
  return terrain ? 'terrain' : 'flat';
}

export function toggleViewModeAxis(mode: ViewMode, axis: string): ViewMode {
  const flags = getViewModeFlags(mode);
  return axis === 'terrain' || axis === 'globe' ? modeOf({ ...flags, [axis]: !flags[axis] }) : mode;
}

/** The order of the button that steps through the views: flat, terrain, globe. */
export function getNextViewMode(mode: ViewMode): ViewMode {
  if (getViewModeFlags(mode).globe) return 'flat';
  return mode === 'terrain' ? 'globe' : 'terrain';
}

export const viewModeUsesTerrain = (mode: ViewMode): boolean => getViewModeFlags(mode).terrain;

export const getViewModeProjection = (mode: ViewMode): 'globe' | 'mercator' =>
  getViewModeFlags(mode).globe ? 'globe' : 'mercator';

export const changesTerrain = (a: ViewMode, b: ViewMode): boolean => viewModeUsesTerrain(a) !== viewModeUsesTerrain(b);

/** In degrees. A view with terrain is never flat from above. */
export function getViewModePitch(mode: ViewMode, current: number): number {
  if (!viewModeUsesTerrain(mode)) return 0;
  return current > 0 ? current : 50;
}

export function getViewModeMaxPitch(mode: ViewMode, limit: number): number {
  if (mode === 'flat') return 0;
  return getViewModeFlags(mode).globe ? Math.min(limit, 60) : limit;
}

/** The flatter the view, the more tiles it shows: weaker devices tilt less. */
export function maxPitchForTier({ severe, constrained } = getDeviceProfile()): number {
  if (severe) return 55;
  return constrained ? 70 : 85;
}

/** Tells whether the map had terrain. */
export function dropMapTerrain(map: Pick<MapView, 'getTerrain' | 'setTerrain'>): boolean {
  if (!map.getTerrain()) return false;
  map.setTerrain(null);
  return true;
}

const state = moduleState(() => ({ mode: 'flat' as ViewMode }));

/** Every start begins flat. */
export const currentViewMode = (): ViewMode => state.mode;

/** 3D relief is drawn in this mode alone: the globe with terrain only keeps its source. */
export const isTerrainMode = (): boolean => state.mode === 'terrain';

export function setCurrentViewMode(mode: ViewMode): void {
  state.mode = mode;
  document.body.classList.add('mode-3d');
  document.body.classList.toggle('mode-glflat', mode !== 'terrain');
  document.body.classList.toggle('mode-globe', getViewModeFlags(mode).globe);
  syncViewModeButtons();
}

export function syncViewModeButtons(): void {
  const { terrain, globe } = getViewModeFlags(state.mode);
  showPressed('btn3dToggle', terrain);
  showPressed('btnGlobeToggle', globe);
  refreshDesktopState();
}

function showPressed(id: string, on: boolean): void {
  const button = document.getElementById(id);
  button?.classList.toggle('active', on);
  button?.setAttribute('aria-pressed', String(on));
}
