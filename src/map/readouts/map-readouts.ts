/** Zoom, scale and credits in the bottom left corner of the map, in this order. */
import { draw, html, icon } from '../../ui/markup';
import { onMapRotated, renderCenterReadout } from '../map-hooks';
import { currentMap } from '../map-view';
import {
  readoutCorner,
  refreshGoogleAttribution,
  renderAttributionButton,
  scheduleAttributionRefresh,
} from './attribution';
import { showMissingDetail } from './missing-detail';
import './map-readouts.css';

export function installMapReadouts(): void {
  const map = currentMap();
  if (!map) return;
  placeZoomReadout();
  renderCenterReadout();
  renderAttributionButton();
  onMapRotated();
  map.on('styledata', scheduleAttributionRefresh);
  map.on('moveend', refreshGoogleAttribution);
  map.on('idle', showMissingDetail);
  // Another source can go on loading for long: what a tile has made untrue doesn't wait for it.
  map.on('sourcedata', ({ tile }) => tile && document.querySelector('.missing-detail') && showMissingDetail());
}

function placeZoomReadout(): void {
  const corner = readoutCorner();
  const readout = document.getElementById('sbZoom') ?? makeZoomReadout();
  if (corner && corner.firstElementChild !== readout) corner.prepend(readout);
}

function makeZoomReadout(): HTMLElement {
  const readout = document.createElement('div');
  readout.id = 'sbZoom';
  readout.className = 'maplibregl-ctrl quarl-zoom-scale';
  draw(readout, html`${icon('zoom', 12)}<span class="zoom-value">Z4</span>`);
  return readout;
}
