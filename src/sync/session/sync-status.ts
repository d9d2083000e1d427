/** What the app shows of the session. `teamEvents.status` tells when it has changed. */
import type { LinkStatus } from '../links/link-list';

/** The internet, a relay on the local network, or a drone. */
export type SyncTransport = 'p2p' | 'lan' | 'mavlink';

export type TeamSyncStatus = {
  connected: boolean;
  code: string | null;
  transport: SyncTransport;
  /** Those who aren't frozen. */
  peers: number;
  /** Of the relay. */
  linkStatus: LinkStatus;
};
