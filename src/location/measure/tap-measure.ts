/** Shows how far a tapped point is from the user and in which direction, while the user walks. */
import { Marker } from 'maplibre-gl';
import { formatBearingAt } from '../../core/geo/angles';
import { formatCoordinate } from '../../core/geo/coordinate-format';
import { formatDistance } from '../../core/geo/distances';
import { haversineDistance, initialBearing, unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import type { DrawingLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers, drawTopLine } from '../../map/drawing/top-layers';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { navigateToPoint } from '../../objects/store/item-hooks';
import { draw, html, icon, nothing } from '../../ui/markup';
import { gps, gpsOffListeners, positionListeners } from '../position/gps-state';
import './tap-measure.css';

/**
 * Not null just as long as the label is on the map.
 */
const state = moduleState(() => ({ tapped: null as { point: LatLng; label: Marker } | null }));

const color = '#ef4444';
const endLayer: DrawingLayer = {
  id: 'gl-tapmeasure-end-pts',
  type: 'circle',
  paint: { 'circle-radius': 4, 'circle-color': color, 'circle-stroke-color': '#fff', 'circle-stroke-width': 2 },
};

/** A later tap moves the same label. */
export function showTapMeasure(point: LatLng): void {
  const map = currentMap();
  // Without a position of the user there is nothing to measure from, so the tap has no effect.
  if (!map || !gps.ownPosition) return;
  // A new marker needs a place before it joins the map. The tapped point serves for that moment;
  // the refresh below moves the label to the middle of the line.
  const label = state.tapped?.label ?? new Marker({ element: makeLabel() }).setLngLat(point).addTo(map as never);
  state.tapped = { point, label };
  refreshTapMeasure();
}

function makeLabel(): HTMLElement {
  const label = Object.assign(document.createElement('div'), { className: 'tapm-label' });
  // What is pressed here isn't meant for the map below.
  for (const type of ['click', 'dblclick', 'mousedown', 'touchstart', 'pointerdown']) {
    // Stopped on the way up from the buttons, so their own handlers have already run.
    label.addEventListener(type, (event) => event.stopPropagation());
  }
  return label;
}

/**
 * Works from the stored point and the current position alone, so it can hang on any listener: new
 * positions, a new style and a change of units all end here.
 */
export function refreshTapMeasure(): void {
  if (!state.tapped) return;
  const { point, label } = state.tapped;
  const own = gps.ownPosition?.getLatLng();
  // The position can be lost while a label is shown; the measurement then goes as a whole.
  if (!own) {
    clearTapMeasure();
    return;
  }
  // Makes the middle come out right over the date line: between 179.99 and -179.99 the plain mean
  // would be 0, on the far side of the earth.
  const [from, to] = unwrapLine([own, point]);
  drawMeasure([from, to]);
  label.setLngLat([(from.lng + to.lng) / 2, (from.lat + to.lat) / 2]);
  const text = `${formatBearingAt(initialBearing(own, point), own)}  ${formatDistance(haversineDistance(own, point))}`;
  draw(label.getElement(), labelContent(text));
}

/**
 * An empty list takes the line and its end point off the map.
 */
function drawMeasure(points: LatLng[]): void {
  drawTopLine(floors.paths + 5, 'gl-tapmeasure', points, {
    'line-color': color,
    'line-width': 3,
    'line-opacity': 0.95,
  });
  const [, end] = points;
  // Nothing to draw and nothing to clear: no source is made just to be empty.
  if (!end && !currentMap()?.getSource('gl-tapmeasure-end')) return;
  // GeoJSON puts the longitude first.
  const coordinates = end ? [[end.lng, end.lat]] : [];
  drawTopLayers(floors.paths + 6, 'gl-tapmeasure-end', { type: 'MultiPoint', coordinates }, [endLayer]);
}

const labelContent = (text: string) => html`
  <span class="tapm-txt">${text}</span>
  ${navigateToPoint.exists() ? labelButton('tapm-go', 'br_locate_heading', translateText('Navigate here'), navigate) : nothing}
  ${labelButton('tapm-x', 'close', translateText('Clear'), clearTapMeasure)}
`;

const labelButton = (name: string, glyph: string, title: string, press: () => void) => html`
  <button type="button" class=${name} title=${title} aria-label=${title} @click=${press}>${icon(glyph, 16)}</button>
`;

function navigate(): void {
  // Read before the clearing, which drops it.
  const point = state.tapped?.point;
  clearTapMeasure();
  if (point) void navigateToPoint(point, formatCoordinate(point));
}

export function clearTapMeasure(): void {
  // The button, the end of positioning and `refreshTapMeasure` all lead here, so it has to bear
  // being called with nothing shown.
  if (!state.tapped) return;
  state.tapped.label.remove();
  state.tapped = null;
  drawMeasure([]);
}

hooks.showTapMeasure.connect(showTapMeasure);
hooks.transientLayers.add(refreshTapMeasure);
positionListeners.add(refreshTapMeasure);
gpsOffListeners.add(clearTapMeasure);
