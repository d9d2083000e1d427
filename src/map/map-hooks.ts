/** What the map calls of the features that stand on it. */
import type { GeoJSONFeature, Map as RendererMap } from 'maplibre-gl';
import type { LatLng } from '../core/geo/lat-lng';
import { hook } from '../core/hook';
import { createListeners } from '../core/listeners';
import { pageAction } from '../ui/page-actions';
import type { MapView } from './map-view';

const nothing = (): void => {};

// Drawn again after every style load, in this order
export const ensurePinImages = hook(nothing);
export const applyStyleTweaks = hook(nothing);
export const syncObjectLayers = hook(nothing);
export const syncDraftLayers = hook(nothing);
/** The box around what will be downloaded. */
export const restoreAreaSelection = hook(nothing);
export const redrawOwnPosition = hook(nothing);
/** Redraws what features draw for a while: navigation line, viewshed, live track, measurements, the layers of plugins. */
export const transientLayers = createListeners('restore-transient-layers');
/** The labels of the map items, shown or not, in the size of the settings. */
export const applyItemLabels = hook(nothing);

// Clicks and presses on the map, in the order in which they are asked
/** True while an item is edited: the click then only closes its dialog. */
export const clickBesideEditor = hook((): boolean => false);
export const isMovingMarker = hook((): boolean => false);
export const activeTool = hook((): string | null => null);
export const handleToolMapClick = hook((_event: { latlng: LatLng }): void => {});
/** Ends the drawing or measuring of the active tool; false when it has nothing to end. */
export const finishTool = hook((): boolean => false);
/** Told of clicks that no tool took, before what lies there is looked for. */
export const clickListeners = createListeners<[point: LatLng]>('map-click');
/** The ids of the markers there, also of those that the renderer doesn't find yet. */
export const findMarkersAt = hook((_place: { x: number; y: number }, _reach: number): string[] => []);
/** Opens the item or lets the user choose among several; false when none of the ids is an item. */
export const openClickedItems = hook((_ids: string[]): boolean => false);
export const showOverlayFeaturePopup = hook((_point: LatLng, _feature: GeoJSONFeature): void => {});
export const showTapMeasure = hook((_point: LatLng): void => {});
export const longPressListeners = createListeners<[point: LatLng]>('map-long-press');
/** True when plugins offer entries for a point of the map, and the user was asked to choose. */
export const offerPluginMenu = hook((_point: LatLng): boolean => false);
type MenuPlace = LatLng & { x: number; y: number; text: string };
export const openDesktopContextMenu = pageAction<[menu: MenuPlace]>('openDesktopContextMenu');
export const closeObjectMenu = hook(nothing);

// The camera and the pointer
export const samplePanVelocity = hook(nothing);
export const schedulePrefetch = hook(nothing);
export const prefetchViewportTiles = hook(async (_isDeep: boolean): Promise<void> => {});
export const renderCenterReadout = hook(nothing);
export const updateElevationReadout = hook((_point: LatLng): void => {});
export const updateDrawingReadout = hook((_point: LatLng): void => {});
/** A point drawn by moving the pointer with Shift held. */
export const sketchTo = hook((_point: LatLng): void => {});
export const onMapRotated = hook(nothing);
export const endHeadingUp = hook(nothing);
export const followOwnPosition = hook(nothing);
export const applyCircularScale = hook(nothing);

// The Layers panel
export const redrawBaseLayerStack = hook(nothing);
/** Until the overlays have their part of the panel, the maps in it are all there is. */
export const refreshLayersPanel = hook((): void => redrawBaseLayerStack());

// A new map
/** Makes the map known to the developer console and the native shells. */
export const publishMap = hook((_map: MapView): void => {});
/** The page's map, or the one of a printed sheet. */
export type MapWithImages = Pick<RendererMap, 'addImage' | 'hasImage' | 'setMissingStyleImageResolver'>;
export const installMissingImageResolver = hook((_map: MapWithImages): void => {});
/** Gives the map an icon of the style tweaks that it lacks. */
export const registerPoiIcon = hook(async (_id: string, _map: MapWithImages): Promise<void> => {});

// Saved maps
/** Opens a saved map as the basemap and moves the view there. */
export const useOfflineArchive = pageAction<[id: string]>('useOfflineArchive');
export const openMapDataPanel = pageAction<[part?: 'keys']>('openMapDataPanel');

// The network, archives and the desktop workspace
export const applyConnectivityChange = hook(nothing);
export const initDesktopShell = pageAction('initDesktopShell');
/** Its buttons show the tool in use and the view. */
export const refreshDesktopState = hook(nothing);
