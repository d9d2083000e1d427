/*
 * Finds the tiles in view for which the basemap has too little detail and covers them with white
 * before a map is printed. The covering tiles are compared with what the basemap has drawn, each
 * gets a verdict, and the outlines of the poor ones fill one GeoJSON layer. That layer stays in
 * the renderer and is reused by later calls.
 */
import type { Feature } from 'geojson';
import { type GeoJSONSource, MercatorCoordinate, type Map as RendererMap } from 'maplibre-gl';
import type { TileAddress } from '../../archives/tile-maths';
import { hasTileFailed } from '../../map/renderer/failed-tiles';
import { acceptableStretch, listBasemapTiles, longestStretch } from '../../map/renderer/renderer-internals';
import { waitUntilDrawn } from './wait-until-drawn';

const bareGround = 'bare-ground';

type GroundTile = { tile: TileAddress; detail: 'own' | 'overview' | 'none' };

/** The tiles that fill the view, and what the basemap shows there. */
function listGround(map: RendererMap): GroundTile[] {
  const { shown, possible } = listBasemapTiles(map, hasTileFailed);
  // Each level halves the tile numbers, so shifting gives the ancestor: x 13 at level 5 lies in x
  // 3 at level 3, as 13 >> 2 = 3.
  const isInside = (inner: TileAddress, outer: TileAddress): boolean => {
    const levels = inner.z - outer.z;
    return levels >= 0 && inner.x >> levels === outer.x && inner.y >> levels === outer.y;
  };
  return map.coveringTiles({ tileSize: 512 }).map(({ canonical }) => {
    const there = shown.filter(({ tile }) => isInside(canonical, tile) || isInside(tile, canonical));
    // -1 means that nothing is drawn there, which level 0 must not be confused with.
    const finest = Math.max(-1, ...there.map(({ drawn }) => drawn));
    const needed = Math.max(Math.min(canonical.z, possible) - acceptableStretch, canonical.z - longestStretch);
    const detail = finest >= needed ? 'own' : finest >= 0 ? 'overview' : 'none';
    return { tile: canonical, detail };
  });
}

/**
 * Where a basemap has no tiles, the sheet stays white: dark ground would take all the ink, and hide what is drawn on it.
 * Returns what the basemap has there.
 */
export async function whitenBareGround(renderer: RendererMap): Promise<GroundTile['detail'][]> {
  const ground = listGround(renderer);
  const features = ground.filter(({ detail }) => detail !== 'own').map(({ tile }) => tileOutline(tile));
  const data = { type: 'FeatureCollection', features } as const;
  const source = renderer.getSource<GeoJSONSource>(bareGround);
  // Also set when no tile is poor: the empty list removes the white of an earlier call.
  if (source) source.setData(data);
  else if (features.length > 0) {
    renderer.addSource(bareGround, { type: 'geojson', data });
    const paint = { 'fill-color': '#ffffff', 'fill-antialias': false };
    // Goes below the first layer that is neither background nor fill, so lines and symbols from
    // there on stay visible.
    const firstDrawing = renderer.getStyle().layers.find(({ type }) => type !== 'background' && type !== 'fill');
    renderer.addLayer({ id: bareGround, type: 'fill', source: bareGround, paint }, firstDrawing?.id);
  }
  if (source || features.length > 0) await waitUntilDrawn(renderer);
  return ground.map(({ detail }) => detail);
}

function tileOutline({ z, x, y }: TileAddress): Feature {
  const corner = (column: number, row: number) =>
    new MercatorCoordinate((x + column) / 2 ** z, (y + row) / 2 ** z).toLngLat().toArray();
  // The first corner is repeated, as GeoJSON wants rings closed.
  const ring = [corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1), corner(0, 0)];
  return { type: 'Feature', properties: {}, geometry: { type: 'Polygon', coordinates: [ring] } };
}
