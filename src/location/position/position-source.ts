/**
 * Where positions come from: a connected receiver, the Android shell's `QuarlLocation`, its general location plugin, or the
 * browser, in this order.
 */
import { host } from '../../core/host';
import { markForTranslation } from '../../core/i18n/translation';
import { waitUntilVisible } from '../../ui/permissions/permission-requests';
import { externalSource } from './external-source';
import { readBrowserPosition } from './first-fix';
import { describeLocationError, locationError, type OnError, type OnFix, type PositionFix } from './fixes';
import { gps } from './gps-state';
import { rawLocation } from './raw-location';

/** Reports positions until the signal is aborted. They are unfiltered: who receives them judges them. */
export async function watchSource(
  onFix: OnFix,
  onError: OnError,
  options: PositionOptions,
  signal: AbortSignal,
): Promise<void> {
  const takeFix = (fix: PositionFix): void => {
    if (signal.aborted) return;
    gps.lastError = null;
    onFix(fix);
  };
  const takeError = (error: unknown): void => {
    if (signal.aborted) return;
    gps.lastError = describeLocationError(error);
    onError(error);
  };
  const stop = await beginWatch(takeFix, takeError, options);
  if (signal.aborted) stop();
  else signal.addEventListener('abort', stop);
}

/** Returns what ends it. */
async function beginWatch(onFix: OnFix, onError: OnError, options: PositionOptions): Promise<() => void> {
  const receiver = externalSource();
  if (receiver.isActive()) return receiver.subscribe(onFix, onError);
  const { location, geolocation } = host();
  if (location) {
    await waitUntilVisible();
    return rawLocation.subscribe(onFix, onError);
  }
  if (geolocation) {
    const id = await geolocation.watchPosition(options, (fix, error) => (fix ? onFix(fix) : onError(error)));
    return () => void geolocation.clearWatch({ id }).catch(() => {}); // the shell had ended it
  }
  requireBrowserLocation();
  const id = navigator.geolocation.watchPosition(onFix, onError, options);
  return () => navigator.geolocation.clearWatch(id);
}

const defaultPatience = 30_000;
const defaultAge = 300_000;

/** One position. It isn't shown on the map. */
export async function readSource(options: PositionOptions): Promise<PositionFix> {
  const { location, geolocation } = host();
  if (externalSource().isActive()) {
    return readNextFix(options, markForTranslation('The GPS receiver has no satellite fix yet'));
  }
  if (location) {
    await waitUntilVisible();
    return location
      .getLastKnown({ maximumAge: options.maximumAge ?? defaultAge })
      .catch(() => readNextFix(options, markForTranslation('Position timeout')));
  }
  if (geolocation) return geolocation.getCurrentPosition(options);
  requireBrowserLocation();
  return readBrowserPosition(options);
}

function requireBrowserLocation(): void {
  if (!navigator.geolocation) throw new Error(markForTranslation('Geolocation not supported'));
}

/** The first position that the source reports. `message` says that none came in time. */
async function readNextFix(options: PositionOptions, message: string): Promise<PositionFix> {
  const end = new AbortController();
  const timer = setTimeout(() => end.abort(locationError(message, 3)), options.timeout ?? defaultPatience);
  try {
    return await new Promise((resolve, reject) => {
      end.signal.addEventListener('abort', () => reject(end.signal.reason));
      // A receiver reports that it is silent; it may still get a fix in time.
      const onError = (error: unknown) => externalSource().isActive() || reject(error);
      watchSource(resolve, onError, options, end.signal).catch(reject);
    });
  } finally {
    clearTimeout(timer);
    end.abort();
  }
}
