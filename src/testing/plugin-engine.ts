/** The plugins' script engine, as an address that can be loaded in Node too. */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const file = createRequire(import.meta.url).resolve('@jitl/quickjs-wasmfile-release-sync/wasm');

export default `data:application/wasm;base64,${readFileSync(file).toString('base64')}`;
