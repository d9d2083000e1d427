/** Why a map service shows nothing, in words for the user. */
import { errorText } from '../core/error-text';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { isOnline } from '../core/network';
import { isUnreachable } from '../core/service-requests';
import { watchForBlank } from '../map/basemaps/blank-map-notice';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import { isOverlayOnMap } from '../map/overlays/active-overlays';
import { showToast } from '../ui/toasts';
import { overlayName } from './overlay-layers';

/** Services say in XML what they don't like about a request. */
export function readServiceReport(answer: string): string | undefined {
  const report = new DOMParser().parseFromString(answer, 'text/xml');
  const texts = ['ExceptionText', 'ServiceException'].flatMap((name) => [...report.getElementsByTagNameNS('*', name)]);
  return texts[0]?.textContent?.trim() || undefined;
}

export function failureReason(error: unknown): string {
  if (!isOnline()) return translateText('there is no connection');
  return isUnreachable(error)
    ? translateText('the server can’t be reached, or doesn’t let other sites use its maps')
    : translateText(errorText(error));
}

/** The renderer's own words about a picture that is none would tell the user nothing. */
function tileFailureReason(error: unknown): string {
  if (!isOnline() || isUnreachable(error)) return failureReason(error);
  const { status, report = '' } = error as { status?: number; report?: string };
  if (status) return `HTTP ${status}`;
  return (
    readServiceReport(report) ?? translateText('the server sent no map images, or doesn’t let other sites use its maps')
  );
}

const state = moduleState(() => ({
  /** Overlays of whose failure the user knows, until tiles come again. */
  known: new Set<string>(),
}));

/** For an overlay of tiles that the user has just put on the map, or that gets new tiles: then it is said once. */
export function warnIfOverlayStaysBlank(key: string, isRenewal = false): void {
  if (!overlayLayers.has(key)) return;
  watchForBlank(
    ({ sourceId }) => sourceId === `gl-ov-${key}`,
    (failure) => {
      const isKnown = isRenewal && state.known.has(key);
      if (!failure) state.known.delete(key);
      if (!failure || isKnown || !isOverlayOnMap(key)) return;
      state.known.add(key);
      warnOfMissingTiles(overlayName(key), failure);
    },
  );
}

export function warnOfMissingTiles(name: string, failure: unknown): void {
  const reason = tileFailureReason(failure);
  const message = translateText('{name} could not be loaded here: {reason}', { name, reason });
  showToast(message, { type: 'warn', duration: 8000 });
}
