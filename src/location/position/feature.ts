/** Where the device is, as long as somebody wants to know. */
import { followPageVisibility } from './resume';

export { openLocationDiagnostics } from './location-diagnostics';
export { qLocationDiagnostics } from './plugin-diagnostics';

export const start = followPageVisibility;
