/** What the team and the links to it report. Who shows some of it, or passes it on, listens here. */
import { createListeners } from '../../core/listeners';

export type TeamNotice = {
  title?: string;
  text?: string;
  lat?: number;
  lon?: number;
  tag?: string;
  /** It stays on the screen until it is pressed. */
  isUrgent?: boolean;
};

export const teamEvents = {
  /** Peers, drones or detections have changed. */
  peers: createListeners('team-peers'),
  status: createListeners('team-status'),
  radio: createListeners('team-radio'),
  /** What a relay has heard from TAK devices. */
  cot: createListeners<[record: unknown]>('session-cot'),
  chat: createListeners<[message: unknown]>('team-chat'),
  /** `open` shows its place on the map, if it has one. */
  notice: createListeners<[notice: TeamNotice, open?: () => void]>('team-notice'),
  /** What this device sends to others. */
  ownTraffic: createListeners<[frame: unknown]>('own-traffic'),
};
