/**
 * The addresses of every outside service. A build replaces some of them with `VITE_SERVICES`, a JSON record of the same
 * names; a test assigns them. An empty address means that this deployment has no such service.
 */
import { moduleState } from './module-state';

const defaults = {
  /** The QUARLITH account service; paths such as `/v1/telemetry/ping` are added to it. */
  account: '',
  website: '',
  documentation: '',
  /** Hosts and file name of web-analytics beacons: blockers stop them, so their failed loads are no errors. */
  analyticsHosts: [] as string[],
  analyticsBeacon: '/beacon.min.js',
};

export const services = moduleState((): typeof defaults => ({
  ...defaults,
  ...JSON.parse(import.meta.env?.VITE_SERVICES || '{}'),
}));
