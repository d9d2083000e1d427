/**
 * What the app does for plugins. The operations that plugins call reach the app through this record alone. Each service
 * can be missing: its operation then says so. Positions are given as plugins know them, latitude first.
 *
 * Whatever waits for the user takes a signal, and ends when that is aborted: the plugin that asked has stopped.
 */
import type { MapObject } from '../../objects/store/map-object';
import type { PluginItem } from '../item-mapping';
import type { PluginManifest } from '../package/manifest';

export type LatLon = { lat: number; lon: number };
export type Pair = readonly [lat: number, lon: number];

/** Small texts by key. Writing fails when the storage is full. */
export type FlagStore = {
  getItem(key: string): string | null;
  setItem(key: string, text: string): void;
  removeItem(key: string): void;
  /** Those that begin with the prefix. */
  keys(prefix: string): string[];
};

// What plugins draw on the map, each drawing under the name of its layer
export type PluginPoint = LatLon & {
  name: string;
  description: string;
  colour: string;
  icon: string;
  /** Degrees. */
  course?: number;
};
export type PluginLine = { name: string; points: Pair[] };
export type LineStyle = { colour: string; width: number };
export type ShapeStyle = LineStyle & { fillOpacity: number; size: number };

export type PluginMapView = LatLon & {
  zoom: number;
  /** Degrees from 0 to below 360. */
  bearing: number;
  pitch: number;
  bounds: { north: number; south: number; east: number; west: number };
};

/** Metres, degrees and metres a second; what isn't known is absent. */
export type PluginPositionUpdate = LatLon & {
  altitude?: number;
  accuracy?: number;
  heading?: number;
  speed?: number;
  source: string;
};

export type ItemChange =
  { change: 'add' | 'update'; id: string; item: PluginItem } | { change: 'remove'; id: string; item: null };

/** A frame that a TAK link received. */
export type PluginCotEvent = {
  /** Empty for a frame that isn't XML. */
  xml: string;
  /** The link's name. */
  via: string;
  kind: 'item' | 'chat' | 'delete' | 'other';
  [field: string]: unknown;
};

/** A position report or chat message of the app's own. */
export type OwnTrafficEvent = { kind: 'pli' | 'chat'; [field: string]: unknown };

/** What plugins can listen to, and what they are told. */
export type PluginEvents = {
  click: LatLon;
  longpress: LatLon;
  moveend: PluginMapView;
  items: ItemChange;
  position: PluginPositionUpdate;
  cot: PluginCotEvent;
  outgoing: OwnTrafficEvent;
};

// What plugins show in the plugins panel. Values come as the plugin gave them: whoever shows them makes them text.
export type PluginButton = {
  set(property: 'enabled' | 'label' | 'tooltip' | 'checked', value: unknown): void;
  remove(): void;
};
export type PluginPane = {
  /** Callbacks among the options are functions. */
  add(kind: string, id: string, options: Readonly<Record<string, unknown>>): void;
  set(id: string, value: unknown): void;
  get(id: string): unknown;
  flag(id: string, flag: 'enabled' | 'visible', isOn: boolean): void;
  setTitle(title: string): void;
  clear(): void;
  show(): void;
  destroy(): void;
};

// Radios and other devices. Data is base64 text.
export type DeviceRequest = {
  kind: string;
  id: string;
  baud: number;
  host: string;
  port: number;
  service: string;
};
export type DeviceEvent = 'open' | 'data' | 'close' | 'error';
export type DeviceChannel = {
  write(data: string, characteristic?: string): Promise<void>;
  read(characteristic: string): Promise<string>;
  subscribe(characteristic: string): Promise<void>;
  close(): void;
};
export type PluginDeviceAccess = {
  kinds(): string[];
  serialPorts(): Promise<{ id: string; name: string; detail: string }[]>;
  /** Lets the user choose: call it within the operation, while the browser still knows of the user's press. */
  bleScan(options: { service: string }): Promise<{ id: string; name: string }[]>;
  open(request: DeviceRequest, onEvent: (event: DeviceEvent, data: unknown) => void): DeviceChannel;
};

export type PluginFile = { name: string; path?: string; text?: string };

export type PluginHostServices = Partial<{
  /** Into the app's own log. */
  log(text: string): void;
  fetch: typeof fetch;
  WebSocket: typeof WebSocket;
  storage: FlagStore;
  isInstalled(id: string): boolean;
  /** Something that plugins listen to has a first listener, or lost its last one. */
  listenersChanged(): void;

  // The user reads which plugin says it.
  notify(plugin: PluginManifest, text: string): void;
  alert(plugin: PluginManifest, title: string, text: string): void;
  confirm(plugin: PluginManifest, title: string, text: string, signal: AbortSignal): Promise<boolean>;
  prompt(
    plugin: PluginManifest,
    title: string,
    text: string,
    value: string,
    signal: AbortSignal,
  ): Promise<string | null>;
  openUrl(url: string): boolean;
  playVideo(url: string, title: string): boolean;
  addButton(button: {
    plugin: PluginManifest;
    label: string;
    icon: string;
    tooltip: string;
    onClick(): void;
  }): PluginButton;
  createPane(pane: { plugin: PluginManifest; title: string; icon: string }): PluginPane | null;
  openFile(options: { title: string; filter: string }, signal: AbortSignal): Promise<PluginFile | null>;
  saveFile(options: { title: string; name: string; filter: string; text: string }): Promise<boolean>;

  showPoints(layer: string, points: PluginPoint[]): void;
  showLines(layer: string, lines: PluginLine[], style: LineStyle): void;
  showGeoJSON(layer: string, data: unknown, style: ShapeStyle): void;
  showTiles(layer: string, url: string, maxZoom: number, opacity: number): void;
  removeLayer(layer: string): void;
  goTo(lat: number, lon: number, zoom?: number): void;
  view(): PluginMapView | null;
  pickPoint(plugin: PluginManifest, prompt: string, signal: AbortSignal): Promise<LatLon>;
  elevations(points: Pair[]): Promise<(number | null)[]>;
  metric(): boolean;
  position(): PluginPositionUpdate | null;

  itemsList(): readonly MapObject[];
  /** False when the map refuses the item. */
  itemApply(item: MapObject): boolean;
  itemRemove(id: string): boolean;
  addPoint(lat: number, lon: number, name: string): void;
  addGeoJSON(folder: string, data: unknown): boolean;

  sendCot(xml: string): boolean;
  cotConnected(): boolean;
  /** As if the link named `via` had received it; `relay` passes it on to the TAK links. */
  injectCot(xml: string, via: string, relay: boolean): boolean;
  setLink(id: string, name: string, isConnected: boolean, detail: string): void;
  self(): Readonly<Record<string, unknown>> | null;
  devices: PluginDeviceAccess;
}>;
