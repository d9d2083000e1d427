/** Cuts layers of features into vector tiles, from zoom 0 on. */
import { gzipSync } from 'node:zlib';
import { GeoJSONVT } from '@maplibre/geojson-vt';
import { fromGeojsonVt } from '@maplibre/vt-pbf';
import { zxyToTileId } from 'pmtiles';
import { packTiles } from './pmtiles-file.mjs';

const extent = 4096;

/**
 * Returns a PMTiles file. A layer has its `features`, and may have `minZoom`, the lowest zoom that holds a feature;
 * `buffer`, how far its shapes reach beyond a tile; and `finish`, which changes the features of a tile.
 */
export function makeTiles(layers, maxZoom, description) {
  const metadata = {
    ...description,
    vector_layers: Object.keys(layers).map((id) => ({ id, fields: {}, minzoom: 0, maxzoom: maxZoom })),
  };
  return packTiles(cutTiles(layers, maxZoom), metadata, maxZoom);
}

function cutTiles(layers, maxZoom) {
  const cutters = Object.entries(layers).map(([name, layer]) => {
    const { features, minZoom = () => 0, buffer = 64, finish = (found) => found } = layer;
    const options = { maxZoom, indexMaxZoom: maxZoom, indexMaxPoints: 0, tolerance: 3, buffer, extent };
    return { name, minZoom, finish, index: new GeoJSONVT({ type: 'FeatureCollection', features }, options) };
  });
  const tiles = [];
  for (let zoom = 0; zoom <= maxZoom; zoom++) {
    for (let x = 0; x < 2 ** zoom; x++) {
      for (let y = 0; y < 2 ** zoom; y++) {
        const content = {};
        for (const { name, minZoom, finish, index } of cutters) {
          const tile = index.getTile(zoom, x, y);
          const features = finish(tile?.features.filter(({ tags }) => zoom >= minZoom(tags)) ?? []);
          if (features.length > 0) content[name] = { ...tile, features };
        }
        const data = gzipSync(fromGeojsonVt(content, { version: 2, extent }), { level: 9 });
        tiles.push({ id: zxyToTileId(zoom, x, y), data });
      }
    }
  }
  return tiles.sort((one, other) => one.id - other.id);
}
