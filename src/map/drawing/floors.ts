/**
 * What the app draws lies above the basemap, on floors. Whoever adds a layer names its floor and needs to know no other
 * layer. On the same floor, what came later lies on top.
 */
import { moduleState } from '../../core/module-state';
import type { MapView } from '../map-view';

/** From the bottom to the top. A drawing that has to lie above another of its floor adds 1 to 9. */
export const floors = {
  /** In the user's order. */
  overlays: 0,
  /** Keeps all below it dark in red light. */
  shade: 10,
  /** Overlays that are read by their brightness. */
  lights: 15,
  /** What the map is read against: the grid, wind, viewsheds, the layers of plugins. */
  ground: 20,
  /** What is being drawn or planned. */
  drafts: 30,
  /** The areas and lines among the map items. */
  shapes: 40,
  /** Measurements, the recorded track, the way to a target. */
  paths: 50,
  markers: 60,
  position: 70,
  /** What will be downloaded or printed. */
  frames: 80,
};

const state = moduleState(() => ({ floorOfLayer: new Map<string, number>() }));

export const rememberFloor = (layerId: string, floor: number): unknown => state.floorOfLayer.set(layerId, floor);

/** Undefined for the basemap and what belongs to it. */
export const floorOf = (layerId: string): number | undefined => state.floorOfLayer.get(layerId);

/** The lowest layer above a floor. What is put directly below it lies on top of that floor. */
export const ceilingOf = (map: MapView, floor: number): string | undefined =>
  map.getLayersOrder().find((id) => (floorOf(id) ?? floor) > floor);

/** Gives a new layer its floor, and the layer below which it has to be added. */
export function takeFloor(map: MapView, layerId: string, floor: number): string | undefined {
  rememberFloor(layerId, floor);
  return ceilingOf(map, floor);
}
