/** Where a point of the ground lies in the picture of a map, and what lies at a pixel. */
import type { LatLng } from '../../core/geo/lat-lng';

export type Project = (lng: number, lat: number) => [x: number, y: number];

/** From 0 to 1, from the north-west corner of the world. */
function toWorld({ lat, lng }: LatLng): [x: number, y: number] {
  const sine = Math.sin((lat * Math.PI) / 180);
  return [(lng + 180) / 360, 0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)];
}

/** The zoom is that of a world made of 256-pixel tiles. */
export const worldSize = (zoom: number): number => 256 * 2 ** zoom;

export function mercatorProjector(center: LatLng, zoom: number, width: number, height: number): Project {
  const [centerX, centerY] = toWorld(center);
  const size = worldSize(zoom);
  return (lng, lat) => {
    const [x, y] = toWorld({ lat, lng });
    return [(x - centerX) * size + width / 2, (y - centerY) * size + height / 2];
  };
}

/** The point at a pixel of a picture. */
export function tileCentre(
  center: LatLng,
  zoom: number,
  width: number,
  height: number,
  pixelX: number,
  pixelY: number,
): LatLng {
  const [centerX, centerY] = toWorld(center);
  const x = centerX + (pixelX - width / 2) / worldSize(zoom);
  const y = centerY + (pixelY - height / 2) / worldSize(zoom);
  return { lat: (Math.atan(Math.sinh(Math.PI * (1 - 2 * y))) * 180) / Math.PI, lng: 360 * x - 180 };
}
