/**
 * Whether the style on the map was built without a network: it is built again when the network returns. What the
 * builder notes counts from when that style has loaded.
 */
import { moduleState } from '../../core/module-state';

const state = moduleState(() => ({ pending: null as boolean | null, isBuiltOffline: false }));

export function noteStyleBuiltOffline(isOffline: boolean): void {
  state.pending = isOffline;
}

export function commitStyleBuiltOffline(): void {
  state.isBuiltOffline = state.pending ?? state.isBuiltOffline;
  state.pending = null;
}

export const styleBuiltOffline = (): boolean => state.isBuiltOffline;
