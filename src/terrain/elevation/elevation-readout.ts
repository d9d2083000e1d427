/** The elevation of the map's centre, in the coordinate box. */
import { formatElevationBoth } from '../../core/geo/elevations';
import { latLngKey, roundLatLng4 } from '../../core/geo/geo-helpers';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { isTerrainMode } from '../../map/camera/view-mode';
import { wrapPoint } from '../../map/input/map-click';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { elevationMemo, persistElevation, readKnownElevations } from './elevation-cache';
import { sampleOnlineElevation } from './elevation-lookup';
import { askElevationService, elevationServices, waitForTurn } from './elevation-services';

const state = moduleState(() => ({ lookup: null as AbortController | null }));

/** Only the newest point counts. */
export async function updateElevationReadout(point: LatLng): Promise<void> {
  const element = document.getElementById('sbElev');
  if (!element) return;
  state.lookup?.abort();
  if (!isOnline()) {
    element.textContent = translateText('– ft / – m');
    return;
  }
  state.lookup = new AbortController();
  const { signal } = state.lookup;
  const { lat, lng } = wrapPoint(point);
  const place = roundLatLng4(lat, lng);
  const key = latLngKey(lat, lng);

  const known = (await readKnownElevations([key]))[0] ?? terrainElevation(point);
  if (signal.aborted) return;
  if (known !== null) {
    element.textContent = formatElevationBoth(known);
    return;
  }
  element.textContent = '…';
  const found = await askForElevation(place, signal);
  if (found !== null) {
    elevationMemo().set(key, found);
    void persistElevation(key, found);
  }
  if (signal.aborted) return;
  element.textContent = found === null ? '– –' : formatElevationBoth(found);
}

/** As the relief on the map has it, which is coarse while the map is far away: it isn't kept. */
function terrainElevation({ lat, lng }: LatLng): number | null {
  if (!isTerrainMode()) return null;
  const map = currentMap();
  const drawn = map?.queryTerrainElevation([lng, lat]);
  if (!drawn) return null; // also where its tile isn't there yet
  return drawn / (map?.getTerrain()?.exaggeration ?? 1);
}

async function askForElevation([lat, lng]: [number, number], signal: AbortSignal): Promise<number | null> {
  for (const service of elevationServices) {
    await waitForTurn(service, signal);
    if (signal.aborted) return null;
    const [value] = await askElevationService(service, [{ lat, lng }], service.timeLimit, signal);
    if (typeof value === 'number' && Number.isFinite(value)) return value;
  }
  return sampleOnlineElevation(lat, lng, signal);
}

hooks.updateElevationReadout.connect((point) => void updateElevationReadout(point));
