/** Explains the colours of the shadings and warnings that are on the map. */
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { avalancheLevels, huntUnitStatuses } from '../../map/overlays/feed-colors';
import { isRedLight } from '../../map/overlays/night-shade';
import { draw, html, nothing, type TemplateResult } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { foldLegendWhenCramped } from './fold-legend';
import { aspectSectors, glowSeen, hexColor, type Palette, slopeBands, sunShadeColors } from './shading-colors';
import { slopeCoverageNote } from './slope-coverage';
import { sunShadeTimeLabel } from './sun-time';
import { currentTerrainBands } from './terrain-bands';
import { terrainBandLabel } from './terrain-bands-text';
import './map-legend.css';

type Row = readonly [label: string, color: string];

const editTerrainBands = pageAction('editTerrainBands');

const legendRow = ([label, color]: Row) => html`
  <li>
    <span class="map-legend-color"><span class="map-legend-swatch" style="background:${color}"></span></span>
    ${label}
  </li>
`;

/** Labels are the same in every language. */
const legendSection = (title: string, rows: readonly Row[], more: TemplateResult | typeof nothing = nothing) => html`
  <section translate="no">
    <h3 class="map-legend-title">${title}</h3>
    <ul>
      ${rows.map(legendRow)}
    </ul>
    ${more}
  </section>
`;

function bandsSection(): TemplateResult {
  const { variable, bands } = currentTerrainBands();
  const rows = bands.map((band): Row => [terrainBandLabel(variable, band), band.color]);
  const edit = html`
    <button type="button" class="ui-btn" @click=${() => editTerrainBands()}>${translateText('Edit bands')}</button>
  `;
  return legendSection(`Terrain coloring · ${variable}`, rows, edit);
}

function sunSection(): TemplateResult {
  const { lit, shade, night } = sunShadeColors;
  return legendSection(`Sun & shade · ${sunShadeTimeLabel()}`, [
    ['In direct sun', hexColor(lit)],
    ['In shade', hexColor(shade)],
    ['Sun below the horizon', hexColor(night)],
  ]);
}

const dayPalette = (): Palette => (settings.colorblind ? 'colorblind' : 'color');

function slopeSection(): TemplateResult {
  const rows = slopeBands.map(
    (band): Row => [band.label, isRedLight() ? glowSeen(band.redLight) : hexColor(band[dayPalette()])],
  );
  const note = slopeCoverageNote();
  return legendSection('Slope angle', rows, note ? html`<p class="map-legend-note">${note}</p>` : nothing);
}

const aspectSection = (): TemplateResult =>
  legendSection(
    'Aspect',
    aspectSectors.map((sector): Row => [sector.label, hexColor(sector[dayPalette()])]),
  );

const sections = new Map<string, () => TemplateResult>([
  ['slopeAngle', slopeSection],
  ['slopeAspect', aspectSection],
  ['sunShade', sunSection],
  ['terrainBands', bandsSection],
  ['avalanche', () => legendSection('Avalanche danger', avalancheLevels)],
  ['huntUnits', () => legendSection('Hunt units (FWS)', huntUnitStatuses)],
]);

export function renderMapLegend(): void {
  const box = document.getElementById('mapLegend');
  if (!box) return;
  const shown = [...sections].filter(([key]) => isOverlayOnMap(key)).map(([, section]) => section());
  box.hidden = shown.length === 0;
  draw('mapLegendSections', html`${shown}`);
  draw('mapLegendFoldedNote', html`${(isOverlayOnMap('slopeAngle') && slopeCoverageNote()) || nothing}`);
  const legend = box.querySelector('details');
  if (legend) foldLegendWhenCramped(legend);
}
