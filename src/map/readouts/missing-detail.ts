/** Says so where the map shows nothing, or only an overview: both look like the real thing to someone who relies on it. */
import { offlineArchives } from '../../archives/archive-list';
import { tileAreaOf } from '../../archives/archive-record';
import { translateText } from '../../core/i18n/translation';
import { draw, html, nothing } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { currentBaseKey } from '../basemaps/layer-catalogue';
import { currentMap, type MapView } from '../map-view';
import { hasTileFailed } from '../renderer/failed-tiles';
import { acceptableStretch, measureDetail } from '../renderer/renderer-internals';
import './missing-detail.css';

/**
 * 'map' means that there is nothing to show at the centre, 'detail' that what is drawn is coarser
 * than it could be, and null that nothing is missing.
 */
type Missing = 'map' | 'detail' | null;

function findMissing(map: MapView): Missing {
  // A map moved across the date line can have its centre at 190 degrees. Wrapped, that is -170,
  // which can be compared with the archive's limits.
  const { lat, lng } = map.getCenter().wrap();
  const archive = offlineArchives().find(({ id }) => currentBaseKey() === `archive:${id}`);
  if (archive) {
    const { minLat, maxLat, minLon, maxLon } = tileAreaOf(archive);
    // Only the centre counts, and a centre exactly on the edge is still inside.
    if (lat < minLat || lat > maxLat || lng < minLon || lng > maxLon) return 'map';
  }
  const detail = measureDetail(map, hasTileFailed);
  if (!detail) return 'map';
  // At zoom 14 with 12 possible and 8 drawn the gap is 12 - 8 = 4. With 12 drawn it is 0: zooming
  // in beyond what exists is no lack of detail.
  return Math.min(map.getZoom(), detail.possible) - detail.drawn > acceptableStretch ? 'detail' : null;
}

const openBasePicker = pageAction('openBasePicker');

const noMap = () => html`
  <p class="missing-detail missing-map">
    <span>${translateText('No map is saved here.')}</span>
    <button type="button" @click=${() => openBasePicker()}>
      ${translateText('Change base layer')}
    </button>
  </p>
`;
const noDetail = () => html`<p class="missing-detail">${translateText('Overview only, without detail')}</p>`;

/** To be called when the map has drawn all that it can. */
export function showMissingDetail(): void {
  const map = currentMap();
  if (!map) return;
  const missing = findMissing(map);
  // Drawing nothing also takes away a message that is no longer true.
  draw('missingDetail', missing === 'map' ? noMap() : missing === 'detail' ? noDetail() : nothing);
}
