/** Makes the layer objects of the overlays. What is on the map is drawn from them. */
import { translateText } from '../core/i18n/translation';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import {
  createArcgisServiceLayer,
  createGeoJsonOverlay,
  createTileLayer,
  type GeoJsonOverlay,
  type TileLayer,
} from '../map/basemaps/layer-objects';
import { serviceUrl } from '../map/basemaps/tile-urls';
import { syncOverlays, wireLayerSync } from '../map/overlays/sync-overlays';
import { refreshTerrainSource } from '../map/renderer/terrain-source';
import { type FeedOverlay, type ImageOverlay, overlayTable } from './overlay-table';

/**
 * Hook of the hillshade layer. Choosing the source is asynchronous, so the layer may already have
 * been drawn; the second sync draws it with the new source. If the choice fails, that sync is
 * skipped.
 */
async function chooseElevationAgain(): Promise<void> {
  try {
    await refreshTerrainSource();
    syncOverlays();
  } catch {
    // The shading then comes from ready-made tiles.
  }
}

/** Runs before the map is created. */
export function initOverlayLayers(): void {
  for (const [key, overlay] of overlayTable) {
    // These have no layer object; their own `toggle` switches them.
    if (overlay.kind === 'computed') continue;
    const layer = overlay.kind === 'feed' ? makeFeedLayer(overlay) : makeImageLayer(key, overlay);
    // A function, so that the label is translated when the name is asked for and not once at the
    // start.
    layer._name = () => translateText(overlay.label);
    wireLayerSync(layer);
    overlayLayers.set(key, layer);
  }
}

function makeFeedLayer({ load, opacity, attribution, options }: FeedOverlay): GeoJsonOverlay {
  const layer = createGeoJsonOverlay({ opacity, attribution, ...options });
  // Adding the layer to the map runs this, so nothing is loaded for an overlay that stays off.
  layer._onAddHook = load;
  return layer;
}

function makeImageLayer(key: string, overlay: ImageOverlay): TileLayer {
  const { kind, host, path, layers, drawing, minZoom, maxNativeZoom, opacity, attribution } = overlay;
  const url = serviceUrl(host, path);
  // The entry's own options come last and win over the fields before them.
  const options = { minZoom, maxNativeZoom, maxZoom: 21, opacity, attribution, ...overlay.options };
  if (kind === 'arcgis') return createArcgisServiceLayer(url, { ...options, layers, drawing });
  if (kind === 'tiles') {
    const layer = createTileLayer(url, options);
    if (options._demHillshade) layer._onAddHook = chooseElevationAgain;
    return layer;
  }
  // This address names the overlay and a tile, not a server. The service's real address travels in
  // _wmsUrl, its layers in _wmsLayers.
  return createTileLayer(`quarl-wms://${key}/{z}/{x}/{y}`, {
    ...options,
    _isWms: true,
    _customId: key,
    _wmsUrl: url,
    _wmsLayers: layers,
    _wmsFormat: 'image/png',
  });
}

/** Translated. The user has named some of them. */
export function overlayName(key: string): string {
  // The table comes first, then the name carried by a layer that isn't in the table, and at last
  // the bare key.
  const label = overlayTable.get(key)?.label;
  return label ? translateText(label) : (overlayLayers.get(key)?._name?.() ?? key);
}
