/** Explains the colours of the shadings and warnings that are on the map. */
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { avalancheLevels, huntUnitStatuses } from '../../map/overlays/feed-colors';
import { draw, html, nothing, type TemplateResult } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { aspectSectors, colorOf, hexColor, slopeBands, sunShadeColors } from './shading-colors';
import { sunShadeTimeLabel } from './sun-time';
import { currentTerrainBands } from './terrain-bands';
import { terrainBandLabel } from './terrain-bands-text';
import './map-legend.css';

type Row = readonly [label: string, color: string];

const editTerrainBands = pageAction('editTerrainBands');

/** Labels are the same in every language. */
const legendSection = (title: string, rows: readonly Row[], more: TemplateResult | typeof nothing = nothing) => html`
  <section translate="no">
    <h3 class="map-legend-title">${title}</h3>
    <ul>
      ${rows.map(
        ([label, color]) => html`<li><span class="map-legend-swatch" style="background:${color}"></span>${label}</li>`,
      )}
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

const classRows = (classes: typeof aspectSectors): Row[] =>
  classes.map((one) => [one.label, hexColor(colorOf(one, settings.colorblind === true))]);

const sections = new Map<string, () => TemplateResult>([
  ['slopeAngle', () => legendSection('Slope angle', classRows(slopeBands))],
  ['slopeAspect', () => legendSection('Aspect', classRows(aspectSectors))],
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
}
