/**
 * The script engine in which plugins run: QuickJS, compiled to WebAssembly. Each plugin has an instance of its own, with
 * memory of its own, which is dropped as a whole when the plugin ends. The engine knows no limit of time: it asks
 * `isOver` from time to time, but not within its own long steps.
 *
 * What plugin code does wrong comes back as text. An exception thrown from here means that the engine itself has failed,
 * for example on source nested thousands deep: the instance can't be used any more.
 */
import engineVariant from '@jitl/quickjs-wasmfile-release-sync';
import programUrl from '@jitl/quickjs-wasmfile-release-sync/wasm?url';
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSContext,
  type QuickJSHandle,
} from 'quickjs-emscripten-core';
import { errorText } from '../../core/error-text';
import { moduleState } from '../../core/module-state';
import { httpError } from '../../core/service-requests';
import { normalizeModule } from './module-names';

export const PLUGIN_MEMORY_LIMIT_BYTES = 256 * 1024 * 1024;
/** More would overflow the page's own stack. */
export const PLUGIN_STACK_LIMIT_BYTES = 256 * 1024;
/** The most runs of the job queue at once. */
export const PLUGIN_JOB_ROUNDS = 10_000;

const memoryPage = 65_536;
/** The least that the engine takes, in pages. */
const firstPages = 256;

/** In milliseconds. The file comes with the app. */
const patience = 60_000;

const state = moduleState(() => ({ program: undefined as Promise<WebAssembly.Module> | undefined }));

async function compileProgram(): Promise<WebAssembly.Module> {
  const response = await fetch(programUrl, { signal: AbortSignal.timeout(patience) });
  if (!response.ok) throw httpError(response);
  return WebAssembly.compile(await response.arrayBuffer());
}

/** Once for each page. After a failure, the next start tries again. */
function loadSandboxEngine(): Promise<WebAssembly.Module> {
  state.program ??= compileProgram().catch((error) => {
    state.program = undefined;
    throw error;
  });
  return state.program;
}

export type SandboxOptions = {
  /** True ends the code that runs. */
  isOver(): boolean;
  /** The text of a module; fails when there is none. */
  readModule(name: string): string;
  /** Answers the calls of the prelude. Must not fail. */
  host(operation: string, args: string): string;
};

/** The engine asks for a module also when its name was refused. So the reason travels as the name. */
const refusal = '!';

function nameModule(importer: string, request: string): string {
  try {
    return normalizeModule(importer, request);
  } catch (error) {
    return refusal + errorText(error);
  }
}

export async function createSandbox(options: SandboxOptions): Promise<Sandbox> {
  const wasmModule = await loadSandboxEngine();
  // The engine's own limit doesn't count everything: a plugin once grew to 2 GB.
  const maximum = PLUGIN_MEMORY_LIMIT_BYTES / memoryPage;
  const wasmMemory = new WebAssembly.Memory({ initial: firstPages, maximum });
  const engine = await newQuickJSWASMModuleFromVariant(newVariant(engineVariant, { wasmModule, wasmMemory }));
  const runtime = engine.newRuntime({
    memoryLimitBytes: PLUGIN_MEMORY_LIMIT_BYTES,
    maxStackSizeBytes: PLUGIN_STACK_LIMIT_BYTES,
    interruptHandler: options.isOver,
  });
  runtime.setModuleLoader((name) => {
    if (name.startsWith(refusal)) throw new Error(name.slice(refusal.length));
    return options.readModule(name);
  }, nameModule);
  return new Sandbox(runtime.newContext(), options.host);
}

/** In lines: a recursion leaves hundreds of them. */
const longestTrace = 10;

/** What was thrown, in words. */
function describeThrown(value: unknown): string {
  if (typeof value === 'string') return value;
  const { name = 'Error', message, stack } = (value ?? {}) as Partial<Error>;
  if (message === undefined) return JSON.stringify(value) ?? String(value);
  const trace = typeof stack === 'string' ? stack.trim().split('\n').slice(0, longestTrace).join('\n') : '';
  return `${name}: ${message}${trace && `\n${trace}`}`;
}

export type EntryPoint = '__quarlDispatch' | '__quarlSettle' | '__quarlRelease' | '__quarlServe';

/** Told once what became of plugin code that may wait for something: undefined when all went well. */
type Outcome = (error: string | undefined) => void;

type Wait = { promise: QuickJSHandle; tell(error: string | undefined, value?: QuickJSHandle): void };

/** Each call can run plugin code, also while it only describes an error. */
export class Sandbox {
  #vm: QuickJSContext;
  #host: SandboxOptions['host'];
  #exports: QuickJSHandle | undefined;
  #waits = new Set<Wait>();

  constructor(vm: QuickJSContext, host: SandboxOptions['host']) {
    this.#vm = vm;
    this.#host = host;
  }

  /** Evaluates the text, and calls the function that it makes with the host and the global object. */
  install(prelude: string): string | undefined {
    const vm = this.#vm;
    const made = vm.evalCode(prelude, 'quarl-runtime.js', { type: 'global', strict: true });
    if (made.error) return this.#describe(made.error);
    const answer = (operation: QuickJSHandle, args: QuickJSHandle) =>
      vm.newString(this.#host(vm.getString(operation), vm.getString(args)));
    const host = vm.newFunction('__quarlHost', answer);
    const error = this.#call(made.value, [host, vm.global]);
    made.value.dispose();
    host.dispose();
    return error;
  }

  /** Runs the plugin's main module. */
  load(name: string, source: string, onEnd: Outcome): void {
    this.#follow(this.#vm.evalCode(source, name, { type: 'module' }), (error, value) => {
      this.#exports = value;
      onEnd(error);
    });
  }

  /** Calls a function that the main module exports, with the plugin API. Does nothing when there is none. */
  callExport(name: string, onEnd: Outcome): void {
    const vm = this.#vm;
    if (!this.#exports) return;
    const called = vm.getProp(this.#exports, name);
    if (vm.typeof(called) === 'function') {
      const api = vm.getProp(vm.global, 'quarl');
      this.#follow(vm.callFunction(called, vm.undefined, api), (error, value) => {
        value?.dispose();
        onEnd(error);
      });
      api.dispose();
    }
    called.dispose();
  }

  /** Calls what the prelude has installed. */
  enter(entry: EntryPoint, args: readonly (number | string)[]): string | undefined {
    const vm = this.#vm;
    const handles = args.map((arg) => (typeof arg === 'number' ? vm.newNumber(arg) : vm.newString(arg)));
    const called = vm.getProp(vm.global, entry);
    const error = this.#call(called, handles);
    for (const handle of [called, ...handles]) handle.dispose();
    return error;
  }

  /** Runs what promises have put off, and then tells those who wait for promises. */
  runJobs(onError: (error: string) => void): void {
    const { runtime } = this.#vm;
    for (let round = 0; round < PLUGIN_JOB_ROUNDS && runtime.hasPendingJob(); round++) {
      const result = runtime.executePendingJobs();
      if (result.error) onError(this.#describe(result.error));
    }
    this.#tellWaiting();
  }

  #call(called: QuickJSHandle, args: QuickJSHandle[]): string | undefined {
    const result = this.#vm.callFunction(called, this.#vm.undefined, args);
    if (result.error) return this.#describe(result.error);
    result.value.dispose();
    return undefined;
  }

  /** Only plugin code can settle a promise of the plugin's, so it is looked at after each call. */
  #follow(result: ReturnType<QuickJSContext['callFunction']>, tell: Wait['tell']): void {
    if (result.error) tell(this.#describe(result.error));
    else this.#waits.add({ promise: result.value, tell });
  }

  #tellWaiting(): void {
    for (const wait of [...this.#waits]) {
      const settled = this.#vm.getPromiseState(wait.promise);
      if (settled.type === 'pending') continue;
      this.#waits.delete(wait);
      const isItself = settled.type === 'fulfilled' && settled.notAPromise; // what was returned is no promise
      if (!isItself) wait.promise.dispose();
      if (settled.type === 'rejected') wait.tell(this.#describe(settled.error));
      else wait.tell(undefined, settled.value);
    }
  }

  #describe(thrown: QuickJSHandle): string {
    const value = this.#vm.dump(thrown);
    if (thrown.alive) thrown.dispose(); // a thrown promise is gone by now
    return describeThrown(value);
  }
}
