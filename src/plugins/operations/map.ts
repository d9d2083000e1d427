/** What plugins draw on the map, hear of it and ask of it. */

import { isRecord } from '../../core/is-record';
import { BESIDE_WORKER } from '../../core/tile-caches';
import type { Kind } from '../engine/holdings';
import type { Pair, PluginEvents, PluginLine, PluginPoint } from '../engine/host-services';
import type { Operation, PluginArguments, PluginRuntime } from '../engine/runtime';
import { countGeoJsonFeatures } from '../item-mapping';
import { checkTileAddress } from './addresses';
import { argCallbackId, argList, argRecord, parseArgPoint, pluginArgNumber, pluginArgString } from './arguments';
import { keepSoundPositions } from './geojson';

type Layer = { name: string; remove(): void };
const layers: Kind<Layer> = { end: (layer) => layer.remove() };

/** Among the layers of all plugins, of which several can have the same name. */
const layerName = ({ manifest }: PluginRuntime, args: PluginArguments): string =>
  `${manifest.id} ${manifest.name}: ${pluginArgString(args, 'layer') || 'Layer'}`;

/** To be called before the layer is drawn, so that it goes when its plugin does. */
function holdLayer({ held, host }: PluginRuntime, name: string, length: number): void {
  const known = held.list(layers).find(([, layer]) => layer.name === name);
  if (known) held.count(known[0], '', length);
  else held.add(layers, { name, remove: () => host.removeLayer?.(name) }, length);
}

function removeLayer({ held }: PluginRuntime, name: string): void {
  for (const [id, layer] of held.list(layers)) if (layer.name === name) held.take(layers, id)?.remove();
}

const readColour = (style: PluginArguments, standard: string): string =>
  pluginArgString(style, 'colour') || pluginArgString(style, 'color') || standard;
const lineColour = '#f97316';

const isOnMap = (point: Pair | undefined): point is Pair => point !== undefined && Math.abs(point[0]) <= 90;

function readPoint(value: unknown): PluginPoint[] {
  const point = isRecord(value) ? parseArgPoint(value) : undefined;
  if (!isRecord(value) || !isOnMap(point)) return [];
  return [
    {
      lat: point[0],
      lon: point[1],
      name: pluginArgString(value, 'name'),
      description: pluginArgString(value, 'description'),
      colour: readColour(value, '#ef4444'),
      icon: pluginArgString(value, 'icon'),
      ...(typeof value.course === 'number' && { course: value.course }),
    },
  ];
}

function readLine(value: unknown): PluginLine[] {
  if (!isRecord(value)) return [];
  const points = argList(value, 'points').map(parseArgPoint).filter(isOnMap);
  return points.length >= 2 ? [{ name: pluginArgString(value, 'name'), points }] : [];
}

function drawShapes(plugin: PluginRuntime, args: PluginArguments, length: number): number {
  const { host } = plugin;
  if (!host.showGeoJSON) throw new Error('this app cannot draw GeoJSON layers');
  const data = keepSoundPositions(argRecord(args, 'data'));
  const { points, lines, areas } = countGeoJsonFeatures(data);
  const name = layerName(plugin, args);
  const count = points + lines + areas;
  if (count === 0) {
    removeLayer(plugin, name);
    return 0;
  }
  const style = argRecord(args, 'style');
  holdLayer(plugin, name, length);
  host.showGeoJSON(name, data, {
    colour: readColour(style, lineColour),
    width: pluginArgNumber(style, 'width', 2),
    fillOpacity: pluginArgNumber(style, 'fillOpacity', 0.25),
    size: 2 * pluginArgNumber(style, 'radius', 7),
  });
  return count;
}

function drawTiles(plugin: PluginRuntime, args: PluginArguments, length: number): void {
  plugin.require('network', 'map.tiles');
  const template = pluginArgString(args, 'url').trim();
  checkTileAddress(plugin, template);
  if (!plugin.host.showTiles) throw new Error('this app cannot add tile layers');
  const name = `${layerName(plugin, args)} tiles`;
  const maxZoom = pluginArgNumber(args, 'maxZoom', pluginArgNumber(args, 'maxzoom', 19));
  const opacity = Math.min(Math.max(pluginArgNumber(args, 'opacity', 1), 0), 1);
  holdLayer(plugin, name, length);
  // Past the service worker, which would keep the tiles of any number of hosts for good.
  plugin.host.showTiles(name, template.replace(/#.*/, '') + BESIDE_WORKER, Math.round(maxZoom), opacity);
}

const mapEvents = new Set<string>(['click', 'longpress', 'moveend'] satisfies (keyof PluginEvents)[]);

export const mapOperations: Record<string, Operation> = {
  'map.points'(plugin, args, length) {
    const name = layerName(plugin, args);
    if (!plugin.host.showPoints) return;
    holdLayer(plugin, name, length);
    plugin.host.showPoints(name, argList(args, 'points').flatMap(readPoint));
  },
  'map.lines'(plugin, args, length) {
    const name = `${layerName(plugin, args)} lines`;
    const style = argRecord(args, 'style');
    const colour = readColour(style, lineColour);
    if (!plugin.host.showLines) return;
    holdLayer(plugin, name, length);
    plugin.host.showLines(name, argList(args, 'lines').flatMap(readLine), {
      colour: /^#[0-9a-f]{3,8}$/i.test(colour) ? colour : lineColour,
      width: pluginArgNumber(style, 'width', 2),
    });
  },
  'map.geojson': drawShapes,
  'map.tiles': drawTiles,
  'map.clear'(plugin, args) {
    const name = layerName(plugin, args);
    for (const ending of ['', ' lines', ' areas', ' tiles']) removeLayer(plugin, name + ending);
  },

  'map.goto': ({ host }, args) =>
    host.goTo?.(
      pluginArgNumber(args, 'lat', 0),
      pluginArgNumber(args, 'lon', 0),
      pluginArgNumber(args, 'zoom', undefined),
    ),
  'map.view': ({ host }) => host.view?.() ?? null,
  'map.metric': ({ host }) => host.metric?.() ?? true,
  'map.on'(plugin, args) {
    const event = pluginArgString(args, 'event');
    if (!mapEvents.has(event)) throw new Error(`map.on knows click, longpress and moveend, not ${event}`);
    return plugin.listen(event as keyof PluginEvents, argCallbackId(args));
  },
  'map.off': (plugin, args) => plugin.unlisten(pluginArgNumber(args, 'id', 0)),

  'map.pick'(plugin, args) {
    const { pickPoint } = plugin.host;
    if (!pickPoint) throw new Error('picking a point is not available');
    return plugin.answer(args, async (ended) => {
      const prompt = pluginArgString(args, 'prompt') || 'Tap the map';
      const point = parseArgPoint(await pickPoint(plugin.manifest, prompt, ended));
      if (!point) throw new Error('no point was picked');
      return { lat: point[0], lon: point[1] };
    });
  },
  'map.elevation'(plugin, args) {
    const points = argList(args, 'points').map(parseArgPoint).filter(isOnMap);
    return plugin.answer(args, async () => {
      if (points.length === 0 || !plugin.host.elevations) return [];
      const heights = await plugin.host.elevations(points).catch(() => []);
      return points.map((_, index) => (Number.isFinite(heights[index]) ? heights[index] : null));
    });
  },

  'map.addpoint': ({ host }, args) => {
    const point = parseArgPoint(args);
    if (!isOnMap(point)) throw new Error('a point needs lat and lon in range');
    host.addPoint?.(...point, pluginArgString(args, 'name'));
  },
  'map.addgeojson'({ host }, args) {
    if (!host.addGeoJSON) throw new Error('this app cannot add GIS layers');
    return host.addGeoJSON(pluginArgString(args, 'name') || 'layer', keepSoundPositions(args.data));
  },
};
