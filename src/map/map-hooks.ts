/**
 * What the map calls of the features that stand on it. `app/wiring.ts` connects them; until a feature is there, its hook
 * does nothing.
 */
import type { GeoJSONFeature } from 'maplibre-gl';
import type { LatLng } from '../core/geo/lat-lng';
import { hook } from '../core/hook';
import type { MapView } from './map-view';

const nothing = (): void => {};

// Drawn again after every style load, in this order
export const ensurePinImages = hook('ensurePinImages', nothing);
export const applyStyleTweaks = hook('applyStyleTweaks', nothing);
export const syncObjectLayers = hook('syncObjectLayers', nothing);
export const syncDraftLayers = hook('syncDraftLayers', nothing);
/** The box around what will be downloaded. */
export const restoreAreaSelection = hook('restoreAreaSelection', nothing);
export const redrawOwnPosition = hook('redrawOwnPosition', nothing);
/** Wind plot, navigation line, viewshed, grid, live track, measurements, route and the layers of plugins. */
export const restoreTransientLayers = hook('restoreTransientLayers', nothing);
/** The labels of the map items, shown or not, in the size of the settings. */
export const applyItemLabels = hook('applyItemLabels', nothing);

// Clicks and presses on the map, in the order in which they are asked
/** True while an item is edited: the click then only closes its dialog. */
export const clickBesideEditor = hook('clickBesideEditor', (): boolean => false);
export const isMovingMarker = hook('isMovingMarker', (): boolean => false);
/** True when a plugin was waiting for this point. */
export const consumePluginPick = hook('consumePluginPick', (_point: LatLng): boolean => false);
/** Clears the route that is being planned. */
export const resetRoutePlan = hook('resetRoutePlan', nothing);
export const activeTool = hook('activeTool', (): string | null => null);
export const handleToolMapClick = hook('handleToolMapClick', (_event: { latlng: LatLng }): void => {});
/** Ends the drawing or measuring of the active tool; false when it has nothing to end. */
export const finishTool = hook('finishTool', (_tool: string): boolean => false);
export const tellPluginsOfClick = hook('tellPluginsOfClick', (_point: LatLng): void => {});
/** Opens the item or lets the user choose among several; false when none of the ids is an item. */
export const openClickedItems = hook('openClickedItems', (_ids: string[]): boolean => false);
export const showOverlayFeaturePopup = hook(
  'showOverlayFeaturePopup',
  (_point: LatLng, _feature: GeoJSONFeature): void => {},
);
export const showTapMeasure = hook('showTapMeasure', (_point: LatLng): void => {});
export const tellPluginsOfLongPress = hook('tellPluginsOfLongPress', (_point: LatLng): void => {});
/** True when plugins offer entries for a point of the map, and the user was asked to choose. */
export const offerPluginMenu = hook('offerPluginMenu', (_point: LatLng): boolean => false);
export const openDesktopContextMenu = hook(
  'openDesktopContextMenu',
  (_menu: LatLng & { x: number; y: number; text: string }): void => {},
);
export const closeObjectMenu = hook('closeObjectMenu', nothing);

// The camera and the pointer
export const samplePanVelocity = hook('samplePanVelocity', nothing);
export const schedulePrefetch = hook('schedulePrefetch', nothing);
export const prefetchViewportTiles = hook('prefetchViewportTiles', async (_isDeep: boolean): Promise<void> => {});
export const renderCenterReadout = hook('renderCenterReadout', nothing);
export const updateElevationReadout = hook('updateElevationReadout', (_point: LatLng): void => {});
export const updateDrawingReadout = hook('updateDrawingReadout', (_point: LatLng): void => {});
/** A point drawn by moving the pointer with Shift held. */
export const sketchTo = hook('sketchTo', (_point: LatLng): void => {});
export const onMapRotated = hook('onMapRotated', nothing);
export const endHeadingUp = hook('endHeadingUp', nothing);
export const followOwnPosition = hook('followOwnPosition', nothing);
export const applyCircularScale = hook('applyCircularScale', nothing);

// The Layers panel
export const redrawBaseLayerStack = hook('redrawBaseLayerStack', nothing);

// A new map
/** Makes the map known to the developer console and the native shells. */
export const publishMap = hook('publishMap', (_map: MapView): void => {});
export const installMissingImageResolver = hook('installMissingImageResolver', (_map: MapView): void => {});

// The network, archives and the desktop workspace
export const applyConnectivityChange = hook('applyConnectivityChange', nothing);
export const initDesktopShell = hook('initDesktopShell', nothing);
