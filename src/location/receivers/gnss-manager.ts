/** Owns the connection to one receiver at a time: passes its new positions on, and notices when they stay away. */
import { attempt } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { isTakenPort, type PortInfo } from '../../core/ports/byte-port';
import { locationError, type OnError, type OnFix, type PositionFix } from '../position/fixes';
import type { GnssTransport } from './gnss-transport';
import { createNmeaDecoder } from './nmea-decoder';

const watchInterval = 2000;
/** A receiver that starts cold looks for its satellites first. */
const firstFixPatience = 45_000;
const nextFixPatience = 12_000;
/** Milliseconds between the receiver's time and the arrival from which on the receiver's calendar is wrong. */
const tolerableDelay = 60_000;

type ManagerState = 'idle' | 'connecting' | 'live' | 'stale' | 'error';

export type ExternalGnssStatus = {
  state: ManagerState;
  info: PortInfo | null;
  subscriberCount: number;
  /** Null before the first fix. */
  lastFixAt: number | null;
  ageMs: number | null;
  error: string | null;
  nmea: PositionFix['nmea'] | null;
};

type Connection = {
  transport: GnssTransport;
  opened: Promise<PortInfo>;
  /** Null until the link is open. */
  info: PortInfo | null;
  openedAt: number;
  fix: PositionFix | null;
  fixKey: string;
  lastFixAt: number | null;
  /** The receiver's latest time, and when it was first heard. */
  receiverTime?: number;
  heardAt: number;
};

export function createExternalGnssManager<Options extends { requireChecksum?: boolean }>(
  createTransport: (options: Options) => GnssTransport,
  /** Another part of the app has taken the receiver's port. */
  onTaken = (): void => {},
) {
  const subscribers = new Set<{ onFix: OnFix; onError: OnError }>();
  let connection: Connection | null = null;
  let state: ManagerState = 'idle';
  let lastError: string | null = null;
  let watchdog: ReturnType<typeof setInterval> | undefined;

  function fail(error: unknown, next: ManagerState): void {
    state = next;
    lastError = errorText(error);
    for (const { onError } of [...subscribers]) void attempt('gnss-subscriber', () => onError(error));
  }

  function connect(options: Options): Promise<PortInfo> {
    connection ??= open(options);
    return connection.opened;
  }

  function open(options: Options): Connection {
    state = 'connecting';
    lastError = null;
    const transport = createTransport(options);
    const decoder = createNmeaDecoder({ requireChecksum: options.requireChecksum });
    transport.onData((text) => {
      decoder.push(text);
      if (connection === opening) takeFix(opening, decoder.position());
    });
    transport.onError((error) => {
      if (connection !== opening) return;
      fail(error, 'error');
      if (!isTakenPort(error)) return;
      connection = null;
      clearInterval(watchdog);
      if (opening.info) onTaken();
    });
    const opening: Connection = {
      transport,
      opened: transport.open().then(
        (info) => finishOpening(opening, info),
        (error) => {
          if (connection === opening) {
            connection = null;
            state = 'error';
            lastError = errorText(error);
          }
          throw error;
        },
      ),
      info: null,
      openedAt: 0,
      fix: null,
      fixKey: '',
      lastFixAt: null,
      heardAt: 0,
    };
    return opening;
  }

  async function finishOpening(opening: Connection, info: PortInfo): Promise<PortInfo> {
    if (connection !== opening) {
      await opening.transport.close();
      throw new Error('The receiver was disconnected while it was connecting');
    }
    Object.assign(opening, { info, openedAt: Date.now() });
    watchdog = setInterval(() => checkFixes(opening), watchInterval);
    return info;
  }

  function takeFix(from: Connection, position: PositionFix | null): void {
    from.fix = position && withBelievableTime(from, position);
    const key = position ? fixKey(position) : from.fixKey;
    if (!from.fix || key === from.fixKey) return;
    Object.assign(from, { fixKey: key, lastFixAt: Date.now() });
    state = 'live';
    const { fix } = from;
    for (const { onFix } of [...subscribers]) void attempt('gnss-subscriber', () => onFix(fix));
  }

  function checkFixes({ openedAt, lastFixAt }: Connection): void {
    const sinceMs = Date.now() - (lastFixAt ?? openedAt);
    if (state === 'stale' || state === 'error' || sinceMs <= (lastFixAt === null ? firstFixPatience : nextFixPatience))
      return;
    const error =
      lastFixAt === null
        ? locationError('External GNSS connected but has not produced a fix', 'EXTERNAL_GNSS_NO_FIX')
        : locationError('External GNSS stopped reporting a position', 'EXTERNAL_GNSS_STALE');
    fail(Object.assign(error, { sinceMs }), 'stale');
  }

  return {
    /** A second call gets the connection that there is, or the one that is being made. */
    connect,

    /** The subscribers stay, and hear of the next receiver. */
    async disconnect(): Promise<void> {
      const closing = connection;
      connection = null;
      state = 'idle';
      clearInterval(watchdog);
      await closing?.transport.close();
    },

    /** A fix that the receiver has already comes at once. Returns what ends the subscription. */
    subscribe(onFix: OnFix, onError: OnError): () => void {
      const subscriber = { onFix, onError };
      subscribers.add(subscriber);
      const fix = connection?.fix;
      if (fix) void attempt('gnss-subscriber', () => onFix(fix));
      return () => void subscribers.delete(subscriber);
    },

    /** Whether a link is open, with or without a fix. */
    isActive: (): boolean => connection?.info != null,

    status(): ExternalGnssStatus {
      const { info = null, lastFixAt = null, fix } = connection ?? {};
      return {
        state,
        info,
        subscriberCount: subscribers.size,
        lastFixAt,
        ageMs: lastFixAt === null ? null : Date.now() - lastFixAt,
        error: lastError,
        nmea: fix?.nmea ?? null,
      };
    },
  };
}

/** Changes with each new fix, and not when the receiver repeats one. */
function fixKey({ timestamp, coords, nmea }: PositionFix): string {
  const { latitude, longitude, altitude, speed, heading } = coords;
  const { quality, fixMode, hdop, satellitesUsed } = nmea ?? {};
  return [timestamp, latitude, longitude, altitude, speed, heading, quality, fixMode, hdop, satellitesUsed].join('|');
}

/**
 * Old receivers are 1,024 weeks behind, and after midnight the date comes later than the time. Such a fix has the time of
 * its arrival, and keeps it when it is repeated.
 */
function withBelievableTime(from: Connection, fix: PositionFix): PositionFix {
  if (fix.timestamp !== from.receiverTime) Object.assign(from, { receiverTime: fix.timestamp, heardAt: Date.now() });
  if (Math.abs((fix.timestamp ?? 0) - from.heardAt) <= tolerableDelay) return fix;
  return { ...fix, timestamp: from.heardAt, timestampSource: 'received' };
}
