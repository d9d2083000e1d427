/** What plugins draw on the map. It lies below the user's map items, and comes back after a change of the basemap. */
import type { Feature, GeoJSON } from 'geojson';
import type { ExpressionSpecification } from 'maplibre-gl';
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { addStyleLayer, type DrawingLayer, removeGlOverlay, upsertGlOverlay } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { transientLayers } from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { regularFont } from '../../overlays/tweaks/palette';
import type { LineStyle, PluginHostServices, PluginLine, PluginPoint, ShapeStyle } from '../engine/host-services';
import { aircraftShapeOf, paintAircraftIcon } from './aircraft-icons';
import { toDistanceField } from './distance-field';

type Drawing =
  | { kind: 'points' | 'lines' | 'shapes'; data: GeoJSON; layers: DrawingLayer[] }
  | { kind: 'tiles'; url: string; maxZoom: number; opacity: number };

/** `id` names the source on the map, and begins the names of its layers. */
type Layer = { id: string; drawing: Drawing };

const state = moduleState(() => ({ lastId: 0, layers: new Map<string, Layer>() }));

const validColourOr = (colour: string, standard: string): string =>
  /^#[0-9a-f]{3,8}$/i.test(colour) ? colour : standard;

/** A feature can have a colour of its own. */
const colourOf = (standard: string): ExpressionSpecification => [
  'to-color',
  ['get', 'colour'],
  ['get', 'color'],
  ['get', 'stroke'],
  standard,
];

const isOneOf = (...types: string[]): ExpressionSpecification => ['in', ['geometry-type'], ['literal', types]];
const isPoint = isOneOf('Point', 'MultiPoint');
const iconImage = (icon: string): string => `qp-icon-${icon}`;

const pointLayers = (id: string, colour: string, size: number): DrawingLayer[] => [
  {
    id: `${id}-pt`,
    type: 'circle',
    filter: ['all', isPoint, ['!', ['has', 'icon']]],
    paint: {
      'circle-radius': size / 2,
      'circle-color': colourOf(colour),
      'circle-stroke-color': '#ffffff',
      'circle-stroke-width': 2,
    },
  },
  {
    id: `${id}-ico`,
    type: 'symbol',
    filter: ['all', isPoint, ['has', 'icon']],
    layout: {
      'icon-image': ['concat', iconImage(''), ['get', 'icon']],
      'icon-size': 0.8,
      'icon-rotate': ['to-number', ['get', 'course'], 0],
      'icon-rotation-alignment': 'map',
      'icon-allow-overlap': true,
      'icon-ignore-placement': true,
    },
    paint: { 'icon-color': colourOf(colour), 'icon-halo-color': '#000000', 'icon-halo-width': 1.5 },
  },
  {
    id: `${id}-lbl`,
    type: 'symbol',
    filter: isPoint,
    layout: {
      'text-field': ['to-string', ['get', 'name']],
      'text-font': regularFont,
      'text-size': 12,
      'text-offset': [0, 1.1],
      'text-anchor': 'top',
      'text-optional': true,
    },
    paint: { 'text-color': '#ffffff', 'text-halo-color': '#000000', 'text-halo-width': 1 },
  },
];

const lineLayer = (id: string, colour: string | ExpressionSpecification, width: number): DrawingLayer => ({
  id: `${id}-line`,
  type: 'line',
  filter: isOneOf('LineString', 'MultiLineString', 'Polygon', 'MultiPolygon'),
  layout: { 'line-join': 'round', 'line-cap': 'round' },
  paint: { 'line-color': colour, 'line-width': width },
});

const fillLayer = (id: string, colour: string, opacity: number): DrawingLayer => ({
  id: `${id}-fill`,
  type: 'fill',
  filter: isOneOf('Polygon', 'MultiPolygon'),
  paint: { 'fill-color': colourOf(colour), 'fill-opacity': Math.min(Math.max(opacity, 0), 1) },
});

const endings = ['fill', 'line', 'pt', 'ico', 'lbl', 'tiles'];
const clear = (id: string): void =>
  removeGlOverlay(
    currentMap(),
    id,
    endings.map((ending) => `${id}-${ending}`),
  );

/** Once for each style: a new one has dropped them. */
function addIcons(map: MapView, data: GeoJSON): void {
  const features = data.type === 'FeatureCollection' ? data.features : data.type === 'Feature' ? [data] : [];
  for (const icon of new Set(features.map(({ properties }) => properties?.icon))) {
    if (typeof icon !== 'string' || map.hasImage(iconImage(icon))) continue;
    const image = paintAircraftIcon(icon);
    if (image) map.addImage(iconImage(icon), toDistanceField(image), { sdf: true, pixelRatio: 2 });
  }
}

function drawLayer({ id, drawing }: Layer): void {
  const map = currentMap();
  if (!map) return;
  if (drawing.kind !== 'tiles') {
    addIcons(map, drawing.data);
    upsertGlOverlay(map, id, drawing.data, drawing.layers, floors.ground);
    return;
  }
  const { url, maxZoom, opacity } = drawing;
  if (!map.getSource(id)) {
    map.addSource(id, { type: 'raster', tiles: [url], tileSize: 256, maxzoom: maxZoom, attribution: '' });
  }
  const layer = { id: `${id}-tiles`, type: 'raster', source: id, paint: { 'raster-opacity': opacity } } as const;
  if (!map.getLayer(layer.id)) addStyleLayer(map, layer, floors.ground);
}

/** New data for the same kind of drawing leaves the layers as they are: aircraft move every second. */
function show(name: string, makeDrawing: (id: string) => Drawing): void {
  const old = state.layers.get(name);
  if (!old) state.lastId++;
  const id = old?.id ?? `qp-${state.lastId}`;
  const layer = { id, drawing: makeDrawing(id) };
  if (old && (old.drawing.kind !== layer.drawing.kind || layer.drawing.kind === 'tiles')) clear(id);
  state.layers.set(name, layer);
  void attempt('plugin-layer', () => drawLayer(layer));
}

const collect = (features: Feature[]): GeoJSON => ({ type: 'FeatureCollection', features });

function pointFeature({ lat, lon, name, description, colour, icon, course }: PluginPoint): Feature {
  const properties = {
    name,
    description,
    colour: validColourOr(colour, '#ef4444'),
    icon: aircraftShapeOf(icon),
    course,
  };
  return {
    type: 'Feature',
    geometry: { type: 'Point', coordinates: [lon, lat] },
    properties: JSON.parse(JSON.stringify(properties)), // a missing icon mustn't count as one
  };
}

const lineFeature = ({ name, points }: PluginLine): Feature => ({
  type: 'Feature',
  geometry: { type: 'LineString', coordinates: points.map(([lat, lon]) => [lon, lat]) },
  properties: { name },
});

export const pluginLayers = {
  showPoints: (name: string, points: PluginPoint[]): void =>
    show(name, (id) => ({
      kind: 'points',
      data: collect(points.map(pointFeature)),
      layers: pointLayers(id, '#ef4444', 14),
    })),
  showLines: (name: string, lines: PluginLine[], { colour, width }: LineStyle): void =>
    show(name, (id) => ({
      kind: 'lines',
      data: collect(lines.map(lineFeature)),
      layers: [lineLayer(id, validColourOr(colour, '#f97316'), width)],
    })),
  showGeoJSON: (name: string, data: unknown, style: ShapeStyle): void =>
    show(name, (id) => {
      const colour = validColourOr(style.colour, '#f97316');
      const layers = [
        fillLayer(id, colour, style.fillOpacity),
        lineLayer(id, colourOf(colour), style.width),
        ...pointLayers(id, colour, style.size),
      ];
      return { kind: 'shapes', data: data as GeoJSON, layers };
    }),
  showTiles: (name: string, url: string, maxZoom: number, opacity: number): void =>
    show(name, () => ({ kind: 'tiles', url, maxZoom, opacity })),
  removeLayer(name: string): void {
    const layer = state.layers.get(name);
    if (!layer) return;
    state.layers.delete(name);
    clear(layer.id);
  },
} satisfies PluginHostServices;

transientLayers.add(() => {
  for (const layer of state.layers.values()) void attempt('plugin-layer', () => drawLayer(layer));
});
