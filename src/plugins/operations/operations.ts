/**
 * All that plugins can call. A module has the operations of one subject, and what they open or start: each kind of thing
 * says in `plugin.held` how it ends with the plugin.
 */
import type { Operation } from '../engine/runtime';
import { busOperations } from './bus';
import { coreOperations } from './core';
import { cotOperations } from './cot';
import { deviceOperations } from './devices';
import { interfaceOperations } from './interface';
import { itemOperations } from './items';
import { mapOperations } from './map';
import { networkOperations } from './network';
import { storageOperations } from './storage';

const subjects = [
  coreOperations,
  interfaceOperations,
  storageOperations,
  mapOperations,
  itemOperations,
  networkOperations,
  deviceOperations,
  cotOperations,
  busOperations,
];

export const pluginOperations: ReadonlyMap<string, Operation> = new Map(subjects.flatMap(Object.entries<Operation>));
