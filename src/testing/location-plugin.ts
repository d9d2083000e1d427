/** The Android shell's location plugin, as the app expects it. `emit` reports one of its events. */
import { vi } from 'vitest';
import type { LocationPlugin } from '../core/host-plugins';

export function fakeLocationPlugin(operations: Partial<LocationPlugin> = {}) {
  const listeners = new Map<string, Set<(event: never) => void>>();
  const addListener = async (name: string, listener: (event: never) => void) => {
    const all = listeners.get(name) ?? new Set();
    listeners.set(name, all.add(listener));
    return { remove: async () => void all.delete(listener) };
  };
  const plugin: LocationPlugin = {
    diagnostics: async () => ({ fine: true, coarse: true, servicesEnabled: true }),
    addListener,
    startUpdates: vi.fn(async () => {}),
    stopUpdates: vi.fn(async () => {}),
    getLastKnown: vi.fn(async () => {
      throw new Error('no position is known');
    }),
    ...operations,
  };
  const emit = (name: string, event?: unknown): void => {
    for (const listener of listeners.get(name) ?? []) listener(event as never);
  };
  return { plugin, emit };
}
