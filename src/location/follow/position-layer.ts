/** The user on the map: an arrow with a cone that shows where they look, or a disc on a computer, and their name in a team. */
import type { ExpressionSpecification, SymbolLayerSpecification } from 'maplibre-gl';
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { type DrawingLayer, removeGlOverlay } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers } from '../../map/drawing/top-layers';
import { redrawOwnPosition } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { createThrottle } from '../../map/readouts/throttle';
import { moveWithoutFade } from '../../map/renderer/follow-internals';
import { getSharedDisplayName } from '../location-hooks';
import {
  estimateListeners,
  gps,
  gpsChangeListeners,
  gpsOffListeners,
  isPositionOld,
  positionListeners,
} from '../position/gps-state';
import { showPositionImage } from './position-images';

const sourceId = 'gps3d';
/**
 * The ids of both looks, so that removal covers whichever was drawn; a computer has no cone and no
 * pulse.
 */
const layerIds = ['gps3d-cone', 'gps3d-pulse', 'gps3d-arrow', 'gps3d-label'];

/**
 * What was drawn last. It counts only while the map still has the source, so the same position is
 * drawn again after a removal or a new style.
 */
const state = moduleState(() => ({ drawnKey: '' }));

/** Draws or moves the position. The accuracy isn't drawn. */
export function updateGpsLayer(latitude: number, longitude: number, _accuracy?: number | null): void {
  drawPosition(latitude, longitude, getSharedDisplayName());
}

/** What is known now; also after a new style, and when the page is seen again. */
export function redrawPosition(): void {
  // A position of the user's own goes before an estimate, which bears a label that says it is
  // rough instead of the name.
  const { ownPosition, accuracy, estimate } = gps;
  if (ownPosition) updateGpsLayer(ownPosition._lat, ownPosition._lng, accuracy);
  else if (estimate) drawPosition(estimate.coords.latitude, estimate.coords.longitude, translateText('Rough estimate'));
  else removePosition();
}

/** For the compass, which has news with every frame, and for a position that gets old. */
const refreshPosition = createThrottle(redrawPosition).request;

const removePosition = (): void => removeGlOverlay(currentMap(), sourceId, layerIds);

function drawPosition(latitude: number, longitude: number, callsign: string): void {
  const map = currentMap();
  // A hidden page draws nothing and leaves the key as it was, so the redraw on its return catches
  // up.
  if (!map || document.hidden) return;
  try {
    // This comes before the key is compared, since the heading is in the pictures and not in the
    // key. A turn from 10° to 11° repaints them and then returns below, with the source untouched.
    // Pictures that can't be drawn drop out of the list.
    const images = imageIds().filter((id) => showPositionImage(map, id, gps.heading ?? 0));
    const isHeadingKnown = gps.heading !== null;
    const isOld = gps.ownPosition !== null && isPositionOld();
    // Only whether there is a heading counts here, not its value. All that the feature's
    // properties depend on has to be in the key, or a change to it would not be drawn.
    const key = [latitude, longitude, isHeadingKnown, isOld, callsign].join();
    if (key === state.drawnKey && map.getSource(sourceId)) return;
    // The flags are left out rather than set to 0, because the layers ask with 'has', which is
    // true for any value.
    const properties = { ...(isHeadingKnown && { hasHeading: 1 }), ...(isOld && { isOld: 1 }), callsign };
    // GeoJSON puts the longitude first.
    const geometry = { type: 'Point' as const, coordinates: [longitude, latitude] };
    moveWithoutFade(map);
    drawTopLayers(
      floors.position,
      sourceId,
      { type: 'FeatureCollection', features: [{ type: 'Feature', id: 1, geometry, properties }] },
      positionLayers(images),
    );
    // Set last: if drawing a new position throws, the old key stays and the next call tries again.
    state.drawnKey = key;
  } catch (error) {
    console.error('[gps] layer update failed', error);
  }
}

const isDesktop = (): boolean => host().kind === 'desktop';

const imageIds = (): string[] =>
  isDesktop() ? ['quarl-gps-disc', 'quarl-gps-disc-bar'] : ['quarl-gps-cone', 'quarl-gps-arrow'];

const hasHeading: ExpressionSpecification = ['has', 'hasHeading'];

/** An old position doesn't look like a live one: it is pale, and on a phone on a white disc with a ring. */
const isOldFix: ExpressionSpecification = ['has', 'isOld'];
const symbolPaint: SymbolLayerSpecification['paint'] = { 'icon-opacity': ['case', isOldFix, 0.5, 1] };

/**
 * There is no icon-rotate, as the picture is turned already; aligned to the map, its top stays
 * north when the map rotates. The pictures are added at pixel ratio 2, so the disc's 96 pixels are
 * 48 wide, and 24 at size 0.5.
 */
const symbolLayout = (image: string | ExpressionSpecification, size: number): SymbolLayerSpecification['layout'] => ({
  'icon-image': image,
  'icon-size': size,
  'icon-rotation-alignment': 'map',
  'icon-pitch-alignment': 'map',
  'icon-allow-overlap': true,
  'icon-ignore-placement': true,
});

/** Those whose images there are. */
function positionLayers(images: readonly string[]): DrawingLayer[] {
  if (isDesktop()) {
    const image: ExpressionSpecification = ['case', hasHeading, 'quarl-gps-disc-bar', 'quarl-gps-disc'];
    // The expression switches between both pictures, so with one missing nothing is drawn, not
    // even the name.
    if (images.length < 2) return [];
    const layout = symbolLayout(image, 0.5);
    return [{ id: 'gps3d-arrow', type: 'symbol', layout, paint: symbolPaint }, labelLayer(true)];
  }
  const layers: DrawingLayer[] = [];
  if (images.includes('quarl-gps-cone')) {
    const layout = symbolLayout('quarl-gps-cone', 1);
    // Without a heading the picture is turned to 0, and the cone would claim that the user looks
    // north.
    layers.push({ id: 'gps3d-cone', type: 'symbol', filter: hasHeading, layout, paint: symbolPaint });
  }
  // Needs no picture, so it can show even where the canvas fails. A fresh position with a heading
  // goes without it: the filter passes only an unknown heading or an old position.
  layers.push({
    id: 'gps3d-pulse',
    type: 'circle',
    filter: ['any', ['!', hasHeading], isOldFix],
    paint: {
      'circle-radius': 14,
      'circle-color': ['case', isOldFix, '#fff', '#38BDF8'],
      'circle-opacity': ['case', isOldFix, 0.8, 0.22],
      'circle-stroke-color': '#4b5563',
      'circle-stroke-width': ['case', isOldFix, 1.5, 0],
      'circle-pitch-alignment': 'map',
    },
  });
  if (images.includes('quarl-gps-arrow')) {
    const layout = symbolLayout('quarl-gps-arrow', 0.6);
    // The name comes and goes with the arrow.
    layers.push({ id: 'gps3d-arrow', type: 'symbol', layout, paint: symbolPaint }, labelLayer(false));
  }
  return layers;
}

/**
 * Offsets are in ems of the 10 pixel text: 14 pixels above the middle for the disc, 19 below it
 * for the arrow. The anchor makes longer names grow away from the symbol.
 */
const labelLayer = (isAbove: boolean): DrawingLayer => ({
  id: 'gps3d-label',
  type: 'symbol',
  layout: {
    'text-field': ['coalesce', ['get', 'callsign'], ''],
    'text-font': ['Noto Sans Regular'],
    'text-size': 10,
    'text-offset': isAbove ? [0, -1.4] : [0, 1.9],
    'text-anchor': isAbove ? 'bottom' : 'top',
    'text-max-width': 8,
    'text-optional': true,
  },
  paint: { 'text-color': '#fff', 'text-halo-color': 'rgb(0 0 0 / 0.75)', 'text-halo-width': 1.4 },
});

// New positions and estimates are drawn at once; other GPS changes, such as the compass, go
// through the throttle.
positionListeners.add(redrawPosition);
estimateListeners.add(redrawPosition);
gpsChangeListeners.add(refreshPosition);
gpsOffListeners.add(removePosition);
redrawOwnPosition.connect(redrawPosition);
