/** What a map service doesn’t show, and why, in words for the user. */
import { errorText } from '../core/error-text';
import { formatNumber } from '../core/i18n/locale-formatting';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { isOnline } from '../core/network';
import { isUnreachable } from '../core/service-requests';
import { watchForBlank } from '../map/basemaps/blank-map-notice';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import type { TileLayer } from '../map/basemaps/layer-objects';
import { currentMap, type MapView } from '../map/map-view';
import { isOverlayOnMap } from '../map/overlays/active-overlays';
import { rasterZoomOffset } from '../map/renderer/raster-tile-size';
import { countTiles } from '../map/renderer/renderer-internals';
import { shortestDuration, showToast } from '../ui/toasts';
import { overlayName } from './overlay-layers';
import type { Received } from './service-features';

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

/**
 * Undefined when nobody knows: to the browser, a service that is away looks like one that refuses other sites, and the
 * renderer's own words about a picture that is none would tell the user nothing.
 */
function tileFailureReason(error: unknown): string | undefined {
  if (!isOnline()) return failureReason(error);
  const { status, report = '' } = error as { status?: number; report?: string };
  return status && !isUnreachable(error) ? `HTTP ${status}` : readServiceReport(report);
}

/** For a service that the user has added, which may never have worked. */
const ownServiceHint = (error: unknown): string =>
  isUnreachable(error)
    ? failureReason(error)
    : translateText('the server sent no map images, or doesn’t let other sites use its maps');

const state = moduleState(() => ({
  /** Overlays of whose failure the user knows, until tiles come again. */
  known: new Set<string>(),
  /** The lines of the last warning, by what each is about. */
  warnings: new Map<string, string>(),
  warnedAt: Number.NEGATIVE_INFINITY,
}));

const timePerLine = 4000; // ms

/** After a night, all services can fail at once: what comes before the last warning can have been read joins it. */
export function warnOfOverlay(about: string, message: string, duration: number): void {
  const { warnings, warnedAt } = state;
  if (Date.now() - warnedAt >= shortestDuration * warnings.size) warnings.clear();
  warnings.set(about, message);
  state.warnedAt = Date.now();
  const lines = [...new Set(warnings.values())];
  showToast(lines.join('\n'), { type: 'warn', duration: duration + timePerLine * (lines.length - 1) });
}

/** For an overlay of tiles that the user has just put on the map, or that gets new tiles: then it is said once. */
export function warnIfOverlayStaysBlank(key: string, isRenewal = false): void {
  if (!overlayLayers.has(key)) return;
  if (!isRenewal) state.known.delete(key);
  watchForBlank(
    ({ sourceId }) => sourceId === `gl-ov-${key}`,
    (failure) => {
      const isKnown = isRenewal && state.known.has(key);
      if (!failure) state.known.delete(key);
      if (!failure || isKnown || !isOverlayOnMap(key)) return;
      state.known.add(key);
      warnOfMissingTiles(overlayName(key), failure, key.startsWith('custom:'));
    },
  );
}

/** For images of the moment whenever the view is complete: where one is missing, the map would tell that it doesn't rain. */
export function warnIfPartIsMissing(map: MapView, key: string): void {
  const { shown, failed } = countTiles(map, `gl-ov-${key}`);
  const isKnown = state.known.has(key);
  if (failed === 0) state.known.delete(key);
  if (failed === 0 || isKnown) return;
  state.known.add(key);
  const name = overlayName(key);
  const message =
    shown > 0
      ? translateText('A part of {name} is missing here: it could not be loaded', { name })
      : translateText('{name} could not be loaded here', { name });
  warnOfOverlay(name, message, 8000);
}

export function warnOfMissingTiles(name: string, failure: unknown, isUsersOwn = false): void {
  const reason = tileFailureReason(failure) ?? (isUsersOwn ? ownServiceHint(failure) : undefined);
  const message = reason
    ? translateText('{name} could not be loaded here: {reason}', { name, reason })
    : translateText('{name} could not be loaded here', { name });
  warnOfOverlay(name, message, 8000);
}

/** After what the load itself says: this counts more. */
export function warnIfCut(name: string, { features, isCut }: Received): void {
  if (!isCut) return;
  const words = { name, count: formatNumber(features.length) };
  warnOfOverlay(name, translateText('{name}: the map shows only the first {count}, others are missing', words), 8000);
}

/** The tiles of an overlay may begin closer to the ground. */
export function isFarOut(key: string): boolean {
  const { minZoom = 0, _isVectorArchiveOverlay: isVector } =
    (overlayLayers.get(key) as TileLayer | undefined)?.options ?? {};
  const zoom = currentMap()?.getZoom() ?? 0;
  const tileZoom = isVector ? Math.floor(zoom) : Math.round(zoom + rasterZoomOffset());
  return tileZoom < minZoom;
}

/** For an overlay that the user has just put on the map. */
export function tellIfFarOut(key: string): void {
  if (!isFarOut(key)) return;
  const name = overlayName(key);
  warnOfOverlay(name, translateText('Zoom in to see {name}', { name }), 3500);
}
