/** Records in the Android shell's own service, which goes on while the screen is off and the page asleep. */
import { recordError } from '../../core/error-log';
import { host } from '../../core/host';
import type { LocationPlugin, PluginListener } from '../../core/host-plugins';
import { noteStamp } from '../position/fix-age';
import type { PositionFix } from '../position/fixes';

export type TrackingEvents = {
  onFix(fix: PositionFix): void;
  /** The stop button of the service's notification. */
  onStopPressed(): void;
  /** The system has ended the service. */
  onLost(): void;
};

/** `stop` reports the points that are still on their way. */
export type BackgroundTracking = { stop(): Promise<void> };

function openTracking(plugin: LocationPlugin, events: TrackingEvents) {
  const listeners: PluginListener[] = [];
  const page = new AbortController();
  let lastSeq = 0;

  /** Events and the answers to `drain` and `stop` can hold the same point. */
  const take = (points: readonly PositionFix[] = []): void => {
    const newest = points.at(-1);
    if (newest) noteStamp(newest);
    for (const point of points) {
      if (!point?.coords || (point.seq !== undefined && point.seq <= lastSeq)) continue;
      lastSeq = point.seq ?? lastSeq;
      events.onFix(point);
    }
  };
  /** False when the service has ended. */
  const drain = async (): Promise<boolean> => {
    try {
      const answer = await plugin.drainTrackPoints?.();
      take(answer?.points);
      return answer?.running !== false;
    } catch (error) {
      recordError(error, 'track/drainTrackPoints');
      return false;
    }
  };
  return {
    drain,
    async listen(): Promise<void> {
      listeners.push(await plugin.addListener('trackPoint', (point) => take([point])));
      listeners.push(await plugin.addListener('trackStopRequested', events.onStopPressed));
      const drainWhenSeen = async () => {
        if (document.visibilityState === 'visible' && !(await drain()) && !page.signal.aborted) events.onLost();
      };
      document.addEventListener('visibilitychange', drainWhenSeen, { signal: page.signal });
    },
    async stop(): Promise<void> {
      page.abort();
      for (const listener of listeners.splice(0)) await listener.remove().catch(() => {}); // it reports no more
      take((await plugin.stopBackgroundTracking?.().catch(() => undefined))?.points); // the service has ended
    },
  };
}

/** Null where the shell has no such service. Fails when the system refuses it. */
export async function startBackgroundTracking(
  events: TrackingEvents,
  intervalMs: number,
): Promise<BackgroundTracking | null> {
  const plugin = host().location;
  if (!plugin?.startBackgroundTracking) return null;
  await plugin.requestNotificationPermission?.().catch(() => {}); // the service runs without its notification too
  const tracking = openTracking(plugin, events);
  try {
    await tracking.listen();
    await plugin.startBackgroundTracking({ intervalMs });
    return tracking;
  } catch (error) {
    await tracking.stop();
    throw error;
  }
}

/** After a start of the page: the service may have gone on without it. Its points are reported either way. */
export async function resumeBackgroundTracking(events: TrackingEvents): Promise<BackgroundTracking | null> {
  const plugin = host().location;
  if (!plugin?.drainTrackPoints) return null;
  const tracking = openTracking(plugin, events);
  if (!(await tracking.drain())) return null;
  await tracking.listen();
  return tracking;
}
