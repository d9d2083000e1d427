/**
 * All that plugins can call. A module has the operations of one subject, and what they open or start: each kind of thing
 * says in `plugin.held` how it ends with the plugin.
 */
import type { Operation } from '../engine/runtime';
import { busOperations } from './bus';
import { coreOperations } from './core';

const subjects = [coreOperations, busOperations];

export const pluginOperations: ReadonlyMap<string, Operation> = new Map(subjects.flatMap(Object.entries<Operation>));
