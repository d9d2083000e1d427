/** Basemaps and saved maps laid over the basemap. */
import type { LayerSpecification, StyleSpecification } from 'maplibre-gl';
import { settings } from '../../core/settings/settings';
import { baseLayerName, rasterBaseUrls } from '../../map/basemaps/basemap-table';
import { baseLayers, overlayLayers } from '../../map/basemaps/layer-catalogue';
import { createTileLayer, type TileLayer, type TileLayerOptions } from '../../map/basemaps/layer-objects';
import { switchOverlay } from '../../map/overlays/overlay-switch';
import { wireLayerSync } from '../../map/overlays/sync-overlays';
import { translateStyleLabels } from '../../map/renderer/label-language';
import { registerArchive } from '../../map/renderer/registered-archives';
import { buildVectorArchiveStyle } from '../../map/styles/archive-style';
import { archiveIdOf } from '../../map/styles/basemap-style';

/** Only maps that come as pictures can be laid over another. */
export function showBasemapOverlay(key: string): void {
  const baseKey = key.replace(/^base:/, '');
  const [url] = rasterBaseUrls().get(baseKey) ?? [];
  if (!url) return;
  const maxNativeZoom = baseLayers.get(baseKey)?.options.maxNativeZoom ?? 18;
  const name = () => baseLayerName(baseKey);
  show(key, name, url, { opacity: 0.7, maxZoom: 21, maxNativeZoom, attribution: name() });
}

export async function showArchiveOverlay(key: string): Promise<void> {
  const archive = await registerArchive(archiveIdOf(key) ?? '');
  const { record, tileUrl, isVector } = archive;
  const name = () => record.name;
  const options = { opacity: 0.85, attribution: record.attribution ?? '', minZoom: record.minZoom };
  if (!isVector) {
    show(key, name, tileUrl, { ...options, _isArchiveOverlay: true, maxNativeZoom: record.maxZoom ?? 19 });
    return;
  }
  const _styleLayers = overlayableStyleLayers(translateStyleLabels(await buildVectorArchiveStyle(archive)));
  show(key, name, '', { ...options, _isVectorArchiveOverlay: true, _vectorTileUrl: tileUrl, _styleLayers });
}

function show(key: string, name: () => string, url: string, options: Partial<TileLayerOptions>): void {
  const layer: TileLayer = createTileLayer(url, { ...options, ...savedOpacity(key) });
  layer._name = name;
  wireLayerSync(layer);
  overlayLayers.set(key, layer);
  switchOverlay(key, true);
}

function savedOpacity(key: string): { opacity?: number } {
  const opacity = settings.overlayState[key]?.opacity;
  return typeof opacity === 'number' ? { opacity } : {};
}

/** What covers the whole map below, or stands up from it, stays out. */
const overlayableStyleLayers = ({ sources, layers }: StyleSpecification): LayerSpecification[] =>
  layers.filter(
    (layer) =>
      layer.type !== 'background' &&
      layer.type !== 'fill-extrusion' &&
      sources[layer.source]?.type === 'vector' &&
      !/building.*3d|3d.*building/i.test(layer.id),
  );
