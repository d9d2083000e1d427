/**
 * Plugins made of a few lines of code, in the real engine. A test that uses them says where the engine lies:
 * `vi.mock('@jitl/quickjs-wasmfile-release-sync/wasm?url', () => import('../../testing/plugin-engine'))`.
 */
import { zipSync } from 'fflate';
import { onTestFinished } from 'vitest';
import type { FlagStore } from '../plugins/engine/host-services';
import { PluginRuntime, type PluginRuntimeOptions } from '../plugins/engine/runtime';
import { pluginOperations } from '../plugins/operations/operations';
import { type PluginManifest, parsePluginManifest } from '../plugins/package/manifest';

export function makeManifest(fields: object = {}): PluginManifest {
  const { manifest, errors } = parsePluginManifest({ id: 'test.plugin', name: 'Test', version: '1.0', ...fields });
  if (!manifest) throw new Error(errors.join());
  return manifest;
}

const encode = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text) as Uint8Array<ArrayBuffer>;

/** A plugin's package, as users install it. */
export function packPlugin(manifest: object, code = ''): Uint8Array<ArrayBuffer> {
  const content = { id: 'acme.a', name: 'A', version: '1.0', ...manifest };
  return zipSync({
    'plugin.json': encode(JSON.stringify(content)),
    'main.js': encode(code),
  }) as Uint8Array<ArrayBuffer>;
}

type Options = Partial<Omit<PluginRuntimeOptions, 'manifest'>> & {
  /** What its manifest says besides. */
  manifest?: object;
};

/** `code` is the main module. The plugin is stopped after the test. */
export function makePlugin(code: string, { manifest, files, ...options }: Options = {}): PluginRuntime {
  const plugin = new PluginRuntime({
    manifest: makeManifest(manifest),
    files: { 'main.js': code, ...files },
    operations: pluginOperations,
    ...options,
  });
  onTestFinished(() => plugin.stop());
  return plugin;
}

export async function startPlugin(code: string, options?: Options): Promise<PluginRuntime> {
  const plugin = makePlugin(code, options);
  if (!(await plugin.start())) throw new Error(plugin.error);
  return plugin;
}

/** What the plugin has logged, without the times. */
export const logOf = ({ log }: PluginRuntime): string[] => log.map((line) => line.slice('00:00:00 '.length));

export function createMemoryFlags(): FlagStore {
  const texts = new Map<string, string>();
  return {
    getItem: (key) => texts.get(key) ?? null,
    setItem: (key, text) => void texts.set(key, text),
    removeItem: (key) => void texts.delete(key),
    keys: (prefix) => [...texts.keys()].filter((key) => key.startsWith(prefix)),
  };
}
