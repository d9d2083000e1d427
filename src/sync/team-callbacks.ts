/** What the app does with the events of the team: items, notices and detections from Team Sync and the TAK links. */
import { translateText } from '../core/i18n/translation';
import { type CotDetection, isDetectorHit } from '../exchange/cot/cot-record';
import { appTopicBus } from '../map/drawing/topic-bus';
import { currentMap } from '../map/map-view';
import type { MapObject } from '../objects/store/map-object';
import { mapObjects } from '../objects/store/object-store';
import { applyRemoteItem, removeRemoteObject } from '../objects/store/remote-merge';
import { notificationCenter, showDesktopNotification } from '../ui/notifications';
import { showToast } from '../ui/toasts';
import { type TeamNotice, teamEvents } from './team-events';

/**
 * What Team Sync and the TAK links call when something comes in. Records, chats and frames are
 * passed as unknown, so their receivers have to check them.
 */
export type TeamSyncHostCallbacks = {
  getAllObjects(): readonly MapObject[];
  onObjectReceived(record: unknown, source: string): void;
  onObjectDeleted(id: string, source: string): void;
  onPeersChange(): void;
  onStatusChange(): void;
  onDroneJoin(id: string): void;
  onUasGeometry(items?: unknown[]): void;
  onChatMessage(message: unknown): void;
  onNotice(notice: TeamNotice): void;
  onRadioState(): void;
  onOwnTraffic(frame: unknown): void;
  onCotDetection(detection: Partial<CotDetection>): void;
};

/** Undefined without a usable position: the notice then has nothing to open. */
function flightTo({ lat, lon }: { lat?: number; lon?: number }): (() => void) | undefined {
  // `Number.isFinite` refuses undefined, NaN and text but lets 0 through, so a place on the
  // equator can still be opened.
  if (!Number.isFinite(lat) || !Number.isFinite(lon)) return undefined;
  // The map is looked up on opening, not when the notice arrives, and nothing happens if there is
  // none.
  return () => {
    const map = currentMap();
    // Zooms in to 15 at least but never out: 12 becomes 15, while 17 stays.
    map?.flyTo({ center: [lon as number, lat as number], zoom: Math.max(map.getZoom(), 15) });
  };
}

/**
 * Without a title the notice is dropped altogether, for the listeners of `teamEvents` too.
 * Otherwise listeners and notification centre share one `open`.
 */
function announceNotice(notice: TeamNotice): void {
  const { title, text = '', tag } = notice;
  if (!title) return;
  const open = flightTo(notice);
  teamEvents.notice.tell(notice, open);
  notificationCenter.add(title, text, open);
  showDesktopNotification(title, text, tag);
}

/** Of what a detector has found. Other tracks, such as aircraft, can come by the hundred. */
function announceDetection(detection: Partial<CotDetection>): void {
  // Types starting with 'a-f' are friendly and raise no alarm. A detection without a type passes
  // this half and is left to `isDetectorHit`.
  if (!detection.cot_type?.startsWith('a-f') && isDetectorHit(detection)) {
    const score = detection.score ?? 0;
    // The level goes by the unrounded score: 0.9 gives HIGH and 90%, while 0.846 gives REVIEW
    // although it is shown as 85%.
    const level = score >= 0.85 ? 'HIGH' : 'REVIEW';
    const percent = Math.round(score * 100);
    const callsign = detection.callsign ?? '';
    const text = translateText('Detection {score}: {callsign} ({v}%)', { score: level, callsign, v: percent });
    showToast(text, { type: 'warn', duration: 8000 });
    notificationCenter.add(`Detection ${level}: ${callsign}`.trim(), `${percent}% confidence`, flightTo(detection));
  }
  // Told for every detection, also for those that weren't announced.
  teamEvents.peers.tell();
}

export const teamCallbacks: TeamSyncHostCallbacks = {
  getAllObjects: mapObjects,
  onObjectReceived: applyRemoteItem,
  onObjectDeleted: (id, source) => removeRemoteObject(id, source),
  onPeersChange: () => teamEvents.peers.tell(),
  onStatusChange: () => teamEvents.status.tell(),
  onDroneJoin: (id) => showToast(translateText('Drone connected: {id}', { id })),
  // Undefined becomes an empty list, so subscribers get an array then too.
  onUasGeometry: (items = []) => appTopicBus.publish('uas.geometry', items),
  onChatMessage: (message) => teamEvents.chat.tell(message),
  onNotice: announceNotice,
  onRadioState: () => teamEvents.radio.tell(),
  onOwnTraffic: (frame) => teamEvents.ownTraffic.tell(frame),
  onCotDetection: announceDetection,
};
