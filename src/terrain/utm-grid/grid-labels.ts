/** Where the numbers of the grid stand: at the top and the left of what can be seen of the map. */
import type { LatLng } from '../../core/geo/lat-lng';
import type { MapView } from '../../map/map-view';

type Box = { left: number; top: number; right: number; bottom: number };
type Point = { x: number; y: number };

/** Half the size of a number, with a little room around it. In pixels, as all here. */
const reach = { x: 20, y: 12 };
const step = 2;

/** What always covers a part of the map. */
const readouts =
  '#coordBox, #weatherBox, #dskTopLeft, #dskTopBar, #dskTopRight, #dskToolbar, #dskViewBar, #bottomNav, #mapLegend';

/** Relative to the map. */
export function coveredBoxes(map: MapView): Box[] {
  const { left, top } = map.getContainer().getBoundingClientRect();
  return [...document.querySelectorAll(readouts)]
    .map((element) => element.getBoundingClientRect())
    .filter(({ width, height }) => width > 0 && height > 0)
    .map((box) => ({ left: box.left - left, top: box.top - top, right: box.right - left, bottom: box.bottom - top }));
}

/** The free place on the line that is nearest to the top left corner: on a map that is turned, too. */
export function placeLabel(map: MapView, line: readonly LatLng[], covered: readonly Box[]): LatLng | undefined {
  const { x: width, y: height } = map.getSize();
  const isFree = ({ x, y }: Point): boolean =>
    x >= reach.x &&
    y >= reach.y &&
    x <= width - reach.x &&
    y <= height - reach.y &&
    covered.every(
      ({ left, top, right, bottom }) =>
        x < left - reach.x || x > right + reach.x || y < top - reach.y || y > bottom + reach.y,
    );
  let best: Point | undefined;
  const corners = line.map(({ lat, lng }) => map.project([lng, lat]));
  for (const [index, end] of corners.slice(1).entries()) {
    const start = corners[index] as Point;
    const count = Math.ceil(Math.hypot(end.x - start.x, end.y - start.y) / step);
    for (let i = 0; i <= count; i++) {
      const point = { x: start.x + ((end.x - start.x) * i) / count, y: start.y + ((end.y - start.y) * i) / count };
      if (isFree(point) && (!best || point.x + point.y < best.x + best.y)) best = point;
    }
  }
  return best && map.unproject([best.x, best.y]);
}
