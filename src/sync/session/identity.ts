/** Who the user is for their team. */
import { moduleState } from '../../core/module-state';
import { getOwnPeerId } from '../links/peer-id';

export type SyncMember = {
  /** Also the call sign. "Unknown" counts as none. */
  name: string;
  role: string;
  color: string;
  /** The TAK team, which is the name of a colour. */
  team: string;
  peerId: string;
};

export const teamSyncIdentity = moduleState(
  (): Omit<SyncMember, 'peerId'> => ({ name: 'Unknown', role: 'Member', color: '#00ffff', team: 'Cyan' }),
);

/** The peer id is that of the device or tab, whatever else changes. */
export const ownMember = (): SyncMember => ({ ...teamSyncIdentity, peerId: getOwnPeerId() });

export const isNamed = (name: string): boolean => !/^(unknown)?$/i.test(name.trim());

export const readSyncColor = (color: unknown): string | null =>
  typeof color === 'string' && /^#[0-9a-f]{3,8}$/i.test(color) ? color : null;

export const normalizeSyncColor = (color: unknown): string => readSyncColor(color) ?? '#3b82f6';
