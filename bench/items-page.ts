/** What the measurements do in the app's page, with its own functions. */
import type { GeoJSONSource, MapSourceDataEvent } from 'maplibre-gl';
import { listBootMarks } from '../src/core/boot-trace';
import type { LatLng } from '../src/core/geo/lat-lng';
import { currentMap, type MapView } from '../src/map/map-view';
import { drawItem, type ItemSource } from '../src/objects/layers/item-features';
import { removeObjects } from '../src/objects/store/deletion';
import { addMapObjects, changeItems } from '../src/objects/store/local-changes';
import type { MapObject, NewMapObject } from '../src/objects/store/map-object';
import { mapObjects } from '../src/objects/store/object-store';
import { persistMapItems } from '../src/objects/store/persistence';

/** Four degrees of longitude and two of latitude, of which the view shows about a tenth. */
const places = function* (): Generator<LatLng> {
  for (let index = 0; ; index++) yield { lat: 45.5 + ((index * 0.754877) % 2), lng: 6 + ((index * 0.569841 * 4) % 4) };
};

const shape = ({ lat, lng }: LatLng, count: number, size: number): LatLng[] =>
  Array.from({ length: count }, (_, index) => {
    const angle = (index / count) * 2 * Math.PI;
    return { lat: lat + size * Math.sin(angle), lng: lng + size * Math.cos(angle * 0.9) };
  });

function makeItems(markers: number, lines: number, areas: number): NewMapObject[] {
  const place = places();
  const next = () => place.next().value;
  const make = (count: number, record: (index: number) => NewMapObject) =>
    Array.from({ length: count }, (_, i) => record(i));
  return [
    ...make(markers, (index) => ({ type: 'marker', name: `Camp ${index}`, latlng: next() })),
    ...make(lines, (index) => ({ type: 'line', name: `Trail ${index}`, latlngs: shape(next(), 50, 0.02) })),
    ...make(areas, (index) => ({ type: 'polygon', name: `Area ${index}`, latlngs: shape(next(), 8, 0.02) })),
  ];
}

/** The time until a source shows what `change` does to it. */
function timeDrawing(map: MapView, source: string, change: () => unknown): Promise<number> {
  return new Promise((resolve) => {
    const start = performance.now();
    const onData = (event: MapSourceDataEvent) => {
      if (event.sourceId !== source || !('tile' in event && event.tile) || !map.isSourceLoaded(source)) return;
      map.off('sourcedata', onData);
      map.once('render', () => resolve(performance.now() - start));
    };
    map.on('sourcedata', onData);
    change();
  });
}

const idle = (map: MapView) => new Promise((resolve) => map.once('idle', resolve).triggerRepaint());

/** An item of this kind in the middle of the view. */
function findShownItem(map: MapView, type: string): MapObject {
  const { lat, lng } = map.getCenter();
  const distance = ({ latlng, latlngs }: MapObject) => {
    const point = latlng ?? latlngs?.[0];
    return point ? Math.hypot(point.lat - lat, point.lng - lng) : Number.POSITIVE_INFINITY;
  };
  return mapObjects()
    .filter((item) => item.type === type)
    .reduce((best, item) => (distance(item) < distance(best) ? item : best));
}

const colors = ['#2563eb', '#16a34a'];

const bench = {
  /** Resolves when they are stored. */
  async fill(): Promise<void> {
    addMapObjects(makeItems(6000, 3000, 1000));
    await persistMapItems();
  },
  importPoints: () =>
    void addMapObjects(
      makeItems(2000, 0, 0).map((item) => ({ ...item, type: 'waypoint', name: `Imported ${item.name}` })),
    ),
  /** How long it takes until a deletion is stored, and how many characters that writes. */
  async deleteItem(place: 'first' | 'last'): Promise<{ time: number; written: number }> {
    const { put } = IDBObjectStore.prototype;
    let written = 0;
    IDBObjectStore.prototype.put = function (value, key) {
      written += typeof value === 'string' ? value.length : 0;
      return put.call(this, value, key);
    };
    const start = performance.now();
    const item = mapObjects().at(place === 'first' ? 0 : -1);
    await removeObjects(item ? [item] : []);
    IDBObjectStore.prototype.put = put;
    return { time: performance.now() - start, written };
  },
  /** When start-up ended, once the map shows the items. */
  startTime: (count: number): number | undefined => {
    const isShown = count === 0 || currentMap()?.queryRenderedFeatures({ layers: ['lines3d'] }).length !== 0;
    return mapObjects().length === count && isShown
      ? listBootMarks().find(({ name }) => name === 'init:done')?.at
      : undefined;
  },
  /** Gives an item a new colour: through the app, and by handing the same feature to the renderer alone. */
  async edit(type: string, round: number): Promise<{ app: number; renderer: number }> {
    const map = currentMap() as MapView;
    const item = findShownItem(map, type);
    const drawing = drawItem({ ...item, color: colors[round % 2] });
    if (!drawing) throw new Error(`${type} isn't drawn`);
    const { source, features } = drawing as { source: ItemSource; features: never[] };
    const edits = {
      renderer: () => map.getSource<GeoJSONSource>(source)?.updateData({ add: features }),
      app: () => changeItems([item], { color: round % 2 ? '#db2777' : '#9333ea' }),
    };
    const times = { app: 0, renderer: 0 };
    for (const name of round % 2 ? (['app', 'renderer'] as const) : (['renderer', 'app'] as const)) {
      await idle(map);
      times[name] = await timeDrawing(map, source, edits[name]);
    }
    return times;
  },
};

export type ItemsBench = typeof bench;
Object.assign(globalThis, { quarlBench: bench });
