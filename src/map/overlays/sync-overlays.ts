/** Draws the overlays that are on the map, above the basemap and below the map items. */
import type { GeoJSONSource, RasterTileSource, SourceSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { addStyleLayer, placeLayers, removeGlOverlay } from '../drawing/drawing-layers';
import { floors } from '../drawing/floors';
import { currentMap, type LayerFacade, type MapView } from '../map-view';
import { _syncRasterFadeDurations, changeElevationSource } from '../renderer/renderer-internals';
import { activeOverlays } from './active-overlays';
import { opacityPaint, setLayerOpacityByType } from './layer-opacity';
import { describeOverlay, type OverlayDrawing } from './overlay-drawing';

const state = moduleState(() => ({
  /** By overlay key, as last drawn. */
  drawings: new Map<string, OverlayDrawing>(),
}));

/** To be called after every change of an overlay, also of its opacity, its features or the order. */
export function syncOverlays(): void {
  const map = currentMap();
  // A style that is still loading refuses layers. Once it is there, everything is drawn anyway.
  if (map?.getLayersOrder().length) renderOverlayLayers(map); // `getStyle` copies the whole style
}

function renderOverlayLayers(map: MapView): void {
  const overlays = activeOverlays();
  const before = state.drawings;
  const drawings = new Map<string, OverlayDrawing>();
  for (const [key, layer] of overlays) {
    runForOverlay(key, () => {
      const drawing = describeOverlay(key, layer);
      if (drawing) drawings.set(key, drawing);
    });
  }
  for (const [key, drawing] of before) {
    if (outline(drawing) !== outline(drawings.get(key))) removeGlOverlay(map, drawing.sourceId, layerIds(drawing));
  }
  state.drawings = drawings;
  for (const [key, layer] of overlays) {
    const drawing = drawings.get(key);
    if (!drawing) continue;
    runForOverlay(key, () => drawOverlay(map, drawing, layer.getOpacity(), before.get(key)));
    if ('_isGeoJsonOverlay' in layer) layer._applyOpacity = syncOverlays;
  }
  const idsOf = (isGlowing: boolean): string[] =>
    overlays.flatMap(([key, { options }]) => {
      const drawing = drawings.get(key);
      return drawing && ('_isGlowing' in options && options._isGlowing === true) === isGlowing ? layerIds(drawing) : [];
    });
  placeLayers(map, idsOf(true), floors.lights);
  placeLayers(map, idsOf(false), floors.overlays);
  _syncRasterFadeDurations();
}

const layerIds = ({ layers }: OverlayDrawing): string[] => layers.map(({ id }) => id);

/** An overlay that fails leaves the others. */
function runForOverlay(key: string, run: () => void): void {
  try {
    run();
  } catch (error) {
    recordError(error, 'overlay');
    console.warn('[gl] overlay', key, error);
  }
}

/** All but the features and the addresses: when it differs, the overlay is drawn anew, else what is there is kept. */
const outline = (drawing?: OverlayDrawing): string | undefined =>
  JSON.stringify(drawing, (name, value) =>
    name === 'data' || name === 'tiles' || value?.type === 'raster-dem' ? undefined : value,
  );

function drawOverlay(map: MapView, drawing: OverlayDrawing, opacity: number, previous?: OverlayDrawing): void {
  const { sourceId, source, layers } = drawing;
  if (!map.getSource(sourceId)) map.addSource(sourceId, source);
  else if (previous) updateSource(map, sourceId, source, previous.source);
  for (const layer of layers) {
    const { id, type, paint } = layer;
    if (map.getLayer(id)) setLayerOpacityByType(id, type, opacity, paint);
    else {
      const drawn = { ...layer, paint: { ...paint, ...opacityPaint(type, opacity, paint) } } as typeof layer;
      addStyleLayer(map, drawn, floors.overlays);
    }
  }
}

/** What is shown stays until the new data or tiles are there. */
function updateSource(map: MapView, id: string, source: SourceSpecification, previous: SourceSpecification): void {
  if (source.type === 'geojson' && source.data !== (previous as typeof source).data) {
    map.getSource<GeoJSONSource>(id)?.setData(source.data);
  }
  if (source.type === 'raster' && source.tiles && String(source.tiles) !== String((previous as typeof source).tiles)) {
    map.getSource<RasterTileSource>(id)?.setTiles(source.tiles);
  }
  if (source.type === 'raster-dem') changeElevationSource(map, id, source);
}

type SyncedLayer = LayerFacade & { _isSynced?: boolean };

/** From now on the overlays are drawn again whenever this layer is put on the map or taken off. */
export function wireLayerSync(layer: SyncedLayer): void {
  if (layer._isSynced) return;
  layer._isSynced = true;
  const { addTo, remove } = layer;
  layer.addTo = (map) => {
    addTo?.call(layer, map);
    syncOverlays();
    return layer;
  };
  layer.remove = () => {
    if (remove) remove.call(layer);
    else Object.assign(layer, { _onMap: false, _visible: false });
    syncOverlays();
    return layer;
  };
}
