/** What the panel and others ask of links whose code loads when one is opened. */
import { hook } from '../../core/hook';
import type { PortInfo } from '../../core/ports/byte-port';
import type { LinkStatus } from './link-list';

const closed = (): LinkStatus => 'closed';

export const getTakServerStatus = hook(closed);
export const getAtakStatus = hook(closed);
/** Of the last bridge, which the app may have found by itself. */
export const getAtakAddress = hook(() => '');
/** Whether the app has found that bridge by itself, and tells it nothing of the user. */
export const isAtakToldNothing = hook(() => false);

/** People with TAK devices who are heard now, without the members of the session. */
export const countLiveContacts = hook(() => 0);

/** Of a device on a cable. `auto`: port and speed were found by a search. */
export type CableInfo = PortInfo & { mode: 'manual' | 'auto' };
/** Null while no TAK device or detector is on the cable. */
export const getAtakSerialInfo = hook((): CableInfo | null => null);

/** Null while no drone's radio is on the cable. */
export const getDroneSerialInfo = hook((): CableInfo | null => null);

/** Null or absent for what the drone doesn't tell. `alt` in metres above home, `groundspeed` in metres a second. */
export type DroneState = {
  id: number;
  alt: number;
  headingDeg?: number | null;
  battery: number | null;
  satellites?: number | null;
  groundspeed?: number | null;
  armed: boolean | null;
};
export const getDrones = hook((): DroneState[] => []);

export type RadioState = {
  state: 'off' | 'connecting' | 'syncing' | 'ready';
  where: string;
  /** Of the last failure. */
  error: string;
  /** The radio's own. */
  name: string;
  /** Other radios that it knows. */
  nodes: number;
  /** People on the map that it has heard. */
  contacts: number;
};
export const getRadioState = hook(
  (): RadioState => ({ state: 'off', where: '', error: '', name: '', nodes: 0, contacts: 0 }),
);
