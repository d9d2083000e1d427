/** The frame of the style documents that are made here rather than read from a file. */
import type { LayerSpecification, SourceSpecification, StyleSpecification } from 'maplibre-gl';
import { glyphsUrl } from '../basemaps/basemap-table';
import { rasterFadeMs } from '../renderer/raster-tile-size';
import { terrainSources } from '../renderer/terrain-source';
import { absolutizeStyleUrls } from '../renderer/url-schemes';

export const terrain = { source: 'terrainDEM', exaggeration: 1.2 };

export const makeStyle = (
  sources: Record<string, SourceSpecification>,
  layers: LayerSpecification[],
): StyleSpecification =>
  absolutizeStyleUrls({
    version: 8,
    glyphs: glyphsUrl,
    sources: { ...sources, ...terrainSources() },
    terrain,
    layers,
  });

export const rasterBaseLayer: LayerSpecification = {
  id: 'base',
  type: 'raster',
  source: 'baseRaster',
  paint: { 'raster-fade-duration': rasterFadeMs },
};
