/** What the Android shell says of permissions and location services. The last answer serves until it is forgotten. */
import { errorText } from '../../core/error-text';
import { host } from '../../core/host';
import type { LocationDiagnostics } from '../../core/host-plugins';
import { moduleState } from '../../core/module-state';

const state = moduleState(() => ({
  answer: null as LocationDiagnostics | null,
  error: null as string | null,
}));

/** Null outside the shell, and when the plugin fails. */
export async function qLocationDiagnostics(isForced = false): Promise<LocationDiagnostics | null> {
  if (state.answer && !isForced) return state.answer;
  const { kind, location } = host();
  state.answer = null;
  state.error = kind === 'android' && !location ? 'QuarlLocation plugin not registered' : null;
  try {
    state.answer = (await location?.diagnostics()) ?? null;
  } catch (error) {
    state.error = errorText(error);
  }
  return state.answer;
}

export const locationPluginError = (): string | null => state.error;

export function forgetDiagnostics(): void {
  state.answer = null;
}
