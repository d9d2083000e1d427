/** Puts the overlays that were on back on the map, with their opacity. */
import { attempt } from '../core/error-log';
import { type OverlayStateEntry, settings } from '../core/settings/settings';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import { currentMap, type MapView } from '../map/map-view';
import { addToOverlayOrder } from '../map/overlays/overlay-switch';
import { syncOverlays } from '../map/overlays/sync-overlays';
import { showText, showTick } from './settings-controls';
import * as features from './settings-hooks';

/** The switches that some overlays have on the page, and the row and number of their opacity. */
const overlayControlIds = new Map([
  ['hillshade', { toggle: 'ovHillshade', row: 'ovHillshadeOpacityRow', value: 'ovHillshadeOpacityVal' }],
  ['openseamap', { toggle: 'ovOpenSeaMap' }],
  ['publiclands', { toggle: 'ovPublicLands', row: 'ovPublicLandsOpacityRow', value: 'ovPublicLandsOpacityVal' }],
  ['snowPistes', { toggle: 'ovSnowPistes', row: 'ovSnowPistesOpacityRow', value: 'ovSnowPistesOpacityVal' }],
  ['esriRef', { toggle: 'ovEsriRef', row: 'ovEsriRefOpacityRow', value: 'ovEsriRefOpacityVal' }],
]);

const hasOpacity = (entry: OverlayStateEntry): entry is OverlayStateEntry & { opacity: number } =>
  typeof entry.opacity === 'number';

const showPercent = (id: string, opacity: number): void => showText(id, `${Math.round(opacity * 100)}%`);

function addLayer(map: MapView, layer: features.OverlayLayer | undefined, entry: OverlayStateEntry): void {
  if (hasOpacity(entry)) layer?.setOpacity(entry.opacity);
  layer?.addTo(map);
}

async function restoreArchive(map: MapView, key: string, entry: OverlayStateEntry): Promise<void> {
  try {
    const layer = await features.archiveOverlayLayer(key.slice('archive:'.length));
    if (!layer) return;
    addLayer(map, layer, entry);
    addToOverlayOrder(key);
  } catch {
    // The archive is gone or unreadable: its overlay stays off, and the map list says why.
  }
}

function restoreCatalogOverlay(map: MapView, key: string, entry: OverlayStateEntry): void {
  const layer = overlayLayers.get(key);
  if (!layer) return;
  const controls = overlayControlIds.get(key);
  if (hasOpacity(entry)) {
    layer.setOpacity(entry.opacity);
    if (controls?.value) showPercent(controls.value, entry.opacity);
  }
  if (!entry.on) return;
  layer.addTo(map);
  if (controls) showTick(controls.toggle, true);
  const row = controls?.row && document.getElementById(controls.row);
  if (row) row.hidden = false;
}

function restoreOverlay(map: MapView, key: string, entry: OverlayStateEntry): void {
  if (key.startsWith('base:')) {
    if (entry.on) addLayer(map, features.basemapOverlayLayer(key.slice('base:'.length)), entry);
  } else if (key.startsWith('archive:')) {
    if (entry.on) void restoreArchive(map, key, entry);
  } else {
    restoreCatalogOverlay(map, key, entry);
  }
}

/** One overlay that fails leaves the others. */
export function restoreOverlays(): void {
  const map = currentMap();
  if (!map || !settings.overlayState) return;
  for (const [key, entry] of Object.entries(settings.overlayState)) {
    void attempt('restore-overlay', () => restoreOverlay(map, key, entry));
  }
  syncOverlays();
}

/** Sun and shade and the terrain bands are not switched on again. */
export function restoreTerrainOverlays(): void {
  const { slopeAngle = {}, slopeAspect = {}, utmGrid = {} } = settings.overlayState ?? {};
  if (hasOpacity(slopeAngle)) showPercent('ovSlopeAngleOpacityVal', slopeAngle.opacity);
  if (slopeAngle.on) {
    showTick('ovSlopeAngle', true);
    features.toggleSlopeAngle(true);
  }
  if (slopeAspect.on) features.toggleSlopeAspect(true);
  if (hasOpacity(utmGrid)) features.setUtmGridOpacity(utmGrid.opacity);
  if (utmGrid.on) features.toggleUtmGrid(true);
}
