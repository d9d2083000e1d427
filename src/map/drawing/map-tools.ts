/**
 * Map tools draw on the map while they are active. Whatever a tool adds, it adds through its context, so that its end
 * removes exactly that, and a change of the basemap puts it back.
 */

import type { AddLayerObject, Source, SourceSpecification } from 'maplibre-gl';
import { attempt } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { moduleState } from '../../core/module-state';
import { currentMap, type MapView } from '../map-view';
import { addStyleLayer } from './drawing-layers';
import { floors } from './floors';
import { appTopicBus, type TopicBus } from './topic-bus';

export type MapToolContext = {
  id: string;
  map: MapView;
  bus: TopicBus;
  subscribe: TopicBus['subscribe'];
  publish: TopicBus['publish'];
  /** Returns the map's source. After a change of the basemap that is another one, so ask the map before an update. */
  addSource(id: string, source: SourceSpecification): Source | undefined;
  addLayer(layer: AddLayerObject, floor?: number): void;
  onCleanup(cleanUp: () => void): void;
  /** The tool's settings on this device. */
  storage: { get(name: string): unknown; set(name: string, value: unknown): void };
};

export type MapTool = {
  id: string;
  name?: string;
  /** The topics it uses, for the reader. */
  subscribes?: string[];
  onActivate?(context: MapToolContext): unknown;
  onDeactivate?(context: MapToolContext): void;
};

export type MapToolRegistry = {
  register(tool: MapTool): string;
  list(): MapTool[];
  get(id: string): MapTool | null;
  isActive(id: string): boolean;
  /** A promise when the tool needs time to start. */
  activate(id: string): true | Promise<true>;
  /** False when the tool isn't active. */
  deactivate(id: string): boolean;
  deactivateAll(): void;
  /** After a change of the basemap, which drops all layers. */
  restoreLayers(): void;
};

/** What the registry does with the context of a tool. */
type Activation = { context: MapToolContext; release(): void; restoreLayers(): void };

export function createMapToolRegistry(map: MapView, bus: TopicBus): MapToolRegistry {
  const tools = new Map<string, MapTool>();
  const active = new Map<string, Activation>();
  const starting = new Map<string, Promise<true>>();

  function activate(id: string): true | Promise<true> {
    const tool = tools.get(id);
    if (!tool) throw new Error(`unknown tool "${id}"`);
    if (active.has(id)) return true;
    const pending = starting.get(id);
    if (pending) return pending;

    const activation = createActivation(id, map, bus);
    const finish = (): true => {
      active.set(id, activation);
      return true;
    };
    const fail = (error: unknown): never => {
      activation.release();
      throw error;
    };
    try {
      const started = tool.onActivate?.(activation.context);
      if (!(started instanceof Promise)) return finish();
      const promise = started.then(finish, fail).finally(() => starting.delete(id));
      starting.set(id, promise);
      return promise;
    } catch (error) {
      return fail(error);
    }
  }

  function deactivate(id: string): boolean {
    const activation = active.get(id);
    if (!activation) return false;
    try {
      tools.get(id)?.onDeactivate?.(activation.context);
    } catch (error) {
      console.warn(`[tools/${id}] onDeactivate threw:`, errorText(error));
    }
    activation.release();
    return active.delete(id);
  }

  return {
    register(tool) {
      if (!tool?.id) throw new Error('a tool needs an id');
      if (tools.has(tool.id)) throw new Error(`tool "${tool.id}" is already registered`);
      tools.set(tool.id, { ...tool });
      return tool.id;
    },
    list: () => [...tools.values()],
    get: (id) => tools.get(id) ?? null,
    isActive: (id) => active.has(id),
    activate,
    deactivate,
    deactivateAll: () => [...active.keys()].forEach(deactivate),
    restoreLayers() {
      for (const activation of active.values()) activation.restoreLayers();
    },
  };
}

function createActivation(id: string, map: MapView, bus: TopicBus): Activation {
  const sources = new Map<string, Source | undefined>();
  const layers = new Map<string, { layer: AddLayerObject; floor: number }>();
  const subscriptions: (() => void)[] = [];
  const cleanUps: (() => void)[] = [];

  const attempt = (step: string, run: () => void): void => {
    try {
      run();
    } catch (error) {
      console.warn(`[tools/${id}] ${step} threw:`, errorText(error));
    }
  };

  const context: MapToolContext = {
    id,
    map,
    bus,
    publish: bus.publish,
    subscribe(pattern, handler) {
      const unsubscribe = bus.subscribe(pattern, handler);
      subscriptions.push(unsubscribe);
      return unsubscribe;
    },
    addSource(sourceId, source) {
      if (!map.getSource(sourceId)) map.addSource(sourceId, source);
      sources.set(sourceId, map.getSource(sourceId));
      return sources.get(sourceId);
    },
    addLayer(layer, floor = floors.ground) {
      if (!map.getLayer(layer.id)) addStyleLayer(map, layer, floor);
      layers.set(layer.id, { layer, floor });
    },
    onCleanup: (cleanUp) => void cleanUps.push(cleanUp),
    storage: createToolStorage(id),
  };

  function release(): void {
    for (const cleanUp of cleanUps.reverse()) attempt('cleanup', cleanUp);
    for (const unsubscribe of subscriptions) attempt('unsubscribe', unsubscribe);
    for (const layer of [...layers.keys()].reverse()) {
      attempt('removeLayer', () => map.getLayer(layer) && map.removeLayer(layer));
    }
    for (const source of [...sources.keys()].reverse()) {
      attempt('removeSource', () => map.getSource(source) && map.removeSource(source));
    }
    cleanUps.length = subscriptions.length = 0;
    layers.clear();
    sources.clear();
  }

  /** The dropped sources still know their last data. */
  function restoreLayers(): void {
    for (const [sourceId, source] of sources) {
      if (source) attempt('addSource', () => context.addSource(sourceId, source.serialize()));
    }
    for (const { layer, floor } of layers.values()) attempt('addLayer', () => context.addLayer(layer, floor));
  }

  return { context, release, restoreLayers };
}

function createToolStorage(id: string): MapToolContext['storage'] {
  const key = (name: string): string => `quarlith.tool.${id}.${name}`;
  return {
    get(name) {
      try {
        return JSON.parse(localStorage.getItem(key(name)) ?? 'null');
      } catch (error) {
        console.warn(`[tools/${id}] storage read failed:`, errorText(error));
        return null;
      }
    },
    set(name, value) {
      try {
        localStorage.setItem(key(name), JSON.stringify(value));
      } catch (error) {
        console.warn(`[tools/${id}] storage write failed:`, errorText(error));
      }
    },
  };
}

// The app's own tools

const state = moduleState(() => ({ registry: null as MapToolRegistry | null }));

/** Null until the map exists. */
export const appToolRegistry = (): MapToolRegistry | null => state.registry;

/** Runs once at start-up, after the map is created. The tools stay active as long as the page. */
export async function startMapTools(tools: readonly MapTool[] = []): Promise<void> {
  const map = currentMap();
  if (!map) return;
  const registry = createMapToolRegistry(map, appTopicBus);
  state.registry = registry;
  for (const tool of tools) await attempt('map-tool', () => registry.activate(registry.register(tool)));
}

/** For the redraw after a change of the basemap. */
export const restoreToolLayers = (): void => state.registry?.restoreLayers();
