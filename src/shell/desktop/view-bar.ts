/** The buttons at the bottom right of the desktop's map: the view, the compass, the zoom and the own position. */
import { translateText } from '../../core/i18n/translation';
import { currentViewMode, getNextViewMode, getViewModeFlags, type ViewMode } from '../../map/camera/view-mode';
import { currentMap } from '../../map/map-view';
import { draw, html, icon } from '../../ui/markup';
import { runPageAction } from '../../ui/page-actions';

function viewLabel(mode: ViewMode): string {
  const { globe, terrain } = getViewModeFlags(mode);
  if (globe) return translateText('Globe');
  return terrain ? '3D' : '2D';
}

const zoomButton = (label: string, glyph: string, zoom: () => void) => html`
  <button type="button" class="map-btn" title=${label} aria-label=${label} @click=${zoom}>${icon(glyph, 22)}</button>
`;

/** The compass and the buttons of the position are moved in from the phone's layout. */
export function drawViewBar(): void {
  const label = viewLabel(currentViewMode());
  const title = translateText('Map view: {label}. Switch to {next}', {
    label,
    next: viewLabel(getNextViewMode(currentViewMode())),
  });
  draw(
    'dskViewBar',
    html`
      <div id="dskCompass" role="group" aria-label=${translateText('North')}></div>
      <div role="group" aria-label=${translateText('Map view')}>
        <button type="button" id="dskViewCycle" class="map-btn" title=${title} aria-label=${title}
          @click=${() => runPageAction('cycleMapView')}>${label}</button>
      </div>
      <div role="group" aria-label=${translateText('Zoom')}>
        ${zoomButton(translateText('Zoom in'), 'plus', () => currentMap()?.zoomIn())}
        ${zoomButton(translateText('Zoom out'), 'remove', () => currentMap()?.zoomOut())}
      </div>
      <div id="dskGpsGroup" role="group" aria-label=${translateText('GPS')}></div>
    `,
  );
}
