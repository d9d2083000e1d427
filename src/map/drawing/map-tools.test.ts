import type { SourceSpecification } from 'maplibre-gl';
import { beforeEach, expect, test, vi } from 'vitest';
import type { MapView } from '../map-view';
import { createMapToolRegistry, type MapToolContext, type MapToolRegistry } from './map-tools';
import { createTopicBus } from './topic-bus';

/** Only says what is on it, in the order of the changes. */
function makeMap() {
  const content = new Set<string>();
  return {
    content,
    getLayersOrder: () => [],
    getSource: (id: string) => content.has(id) || undefined,
    addSource: (id: string) => content.add(id),
    removeSource: (id: string) => content.delete(id),
    getLayer: (id: string) => content.has(id) || undefined,
    _nativeAddLayer: ({ id }: { id: string }) => content.add(id),
    removeLayer: (id: string) => content.delete(id),
  };
}

const source: SourceSpecification = { type: 'geojson', data: { type: 'FeatureCollection', features: [] } };

let map: ReturnType<typeof makeMap>;
let registry: MapToolRegistry;
let steps: string[];

beforeEach(() => {
  map = makeMap();
  registry = createMapToolRegistry(map as unknown as MapView, createTopicBus());
  steps = [];
});

function draw(context: MapToolContext): void {
  context.addSource('drone', source);
  context.addLayer({ id: 'drone-line', type: 'line', source: 'drone' });
  context.subscribe('drone', () => steps.push('heard'));
  context.onCleanup(() => steps.push('first'));
  context.onCleanup(() => {
    steps.push('second');
    throw new Error('no');
  });
}

test('the end of a tool removes all that it added or took over, also after a failing step', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  map.content.add('drone').add('other');
  registry.register({ id: 'uas', onActivate: draw });
  expect(registry.activate('uas')).toBe(true);
  expect(registry.activate('uas')).toBe(true);
  expect(registry.deactivate('uas')).toBe(true);
  expect(registry.deactivate('uas')).toBe(false);
  expect([...map.content]).toEqual(['other']);
  expect(steps).toEqual(['second', 'first']);
  expect(warn).toHaveBeenCalledExactlyOnceWith('[tools/uas] cleanup threw:', 'no');
});

test.each([
  ['at once', () => Promise.resolve().then(() => registry.activate('uas')), (): void => {}],
  ['later', () => registry.activate('uas'), () => Promise.resolve()],
])('a tool that fails to start %s leaves nothing behind', async (_when, activate, wait) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const fail = () => {
    throw new Error('broken');
  };
  registry.register({
    id: 'uas',
    onActivate(context) {
      draw(context);
      const pause = wait();
      return pause ? pause.then(fail) : fail();
    },
  });
  await expect(activate()).rejects.toThrow('broken');
  expect(registry.isActive('uas')).toBe(false);
  expect(map.content.size).toBe(0);
});

test('a tool that is starting is not started twice', async () => {
  const onActivate = vi.fn(async () => {});
  registry.register({ id: 'uas', onActivate });
  await Promise.all([registry.activate('uas'), registry.activate('uas')]);
  expect(onActivate).toHaveBeenCalledTimes(1);
  expect(registry.isActive('uas')).toBe(true);
});

test('each tool has an id of its own', () => {
  registry.register({ id: 'uas', name: 'first' });
  expect(() => registry.register({ id: 'uas', name: 'second' })).toThrow('tool "uas" is already registered');
  expect(() => registry.register({ id: '' })).toThrow('a tool needs an id');
  expect(() => registry.activate('gone')).toThrow('unknown tool "gone"');
  expect(registry.list()).toEqual([{ id: 'uas', name: 'first' }]);
});
