/** A page with plugins, and what it keeps for the next one. */
import { onTestFinished, vi } from 'vitest';
import type { PluginHostServices } from '../plugins/engine/host-services';
import { PluginManager } from '../plugins/manager';
import type { PluginPackageRecord } from '../plugins/package/store';
import { createMemoryFlags } from './plugins';

/** What stays when the page is loaded again. */
export function makePluginDevice() {
  const store = createMemoryFlags();
  const records = new Map<string, PluginPackageRecord>();
  const packages = {
    getItem: async (id: string) => records.get(id) ?? null,
    setItem: vi.fn(async (id: string, record: PluginPackageRecord) => records.set(id, record)),
    removeItem: async (id: string) => void records.delete(id),
    keys: async () => [...records.keys()],
  };
  const frozen = new Set<string>();
  const marks = {
    markStart: vi.fn(async () => {}),
    unmarkStart: vi.fn(),
    noteCall() {},
    listFrozen: async () => frozen,
  };
  return { store, packages, marks, frozen };
}

/** Answers each question with what `allows` says. */
export function openPlugins(device = makePluginDevice(), host: PluginHostServices = {}, allows = true) {
  const manager = new PluginManager({ ...device, host });
  const ask = vi.fn(async () => allows);
  manager.ask = ask;
  onTestFinished(() => manager.stopAll());
  const states = () => manager.entries.map((entry) => manager.state(entry));
  /** As the page does at its start. */
  const load = async (): Promise<void> => {
    await manager.loadAll();
    await manager.startAll();
  };
  return { manager, ask, states, load };
}
