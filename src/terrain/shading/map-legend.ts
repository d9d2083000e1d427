/** Explains the colours of the shadings and warnings that are on the map. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { avalancheLevels, huntUnitStatuses } from '../../map/overlays/feed-colors';
import { isRedLight } from '../../map/overlays/night-shade';
import { draw, html, nothing, type TemplateResult } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { foldLegendWhenCramped } from './fold-legend';
import { aspectSectors, glowSeen, hexColor, type Palette, slopeBands, sunShadeColors } from './shading-colors';
import { type CoverageNote, coverageNote } from './shading-coverage';
import { sunShadeTimeLabel } from './sun-time';
import { currentTerrainBands } from './terrain-bands';
import { terrainBandLabel } from './terrain-bands-text';
import './map-legend.css';

const state = moduleState(() => ({ note: '' }));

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

function coverageLine(about: CoverageNote['about']): TemplateResult | typeof nothing {
  const note = coverageNote();
  return note?.about === about ? html`<p class="map-legend-note">${note.text}</p>` : nothing;
}

const dayPalette = (): Palette => (settings.colorblind ? 'colorblind' : 'color');

function slopeSection(): TemplateResult {
  const rows = slopeBands.map(
    (band): Row => [band.label, isRedLight() ? glowSeen(band.redLight) : hexColor(band[dayPalette()])],
  );
  return legendSection('Slope angle', rows, coverageLine('steeper'));
}

const aspectSection = (): TemplateResult =>
  legendSection(
    'Aspect',
    aspectSectors.map((sector): Row => [sector.label, hexColor(sector[dayPalette()])]),
  );

type Sections = [overlay: string, section: () => TemplateResult][];

const shadingSections: Sections = [
  ['slopeAngle', slopeSection],
  ['slopeAspect', aspectSection],
  ['sunShade', sunSection],
  ['terrainBands', bandsSection],
];
const feedSections: Sections = [
  ['avalanche', () => legendSection('Avalanche danger', avalancheLevels)],
  ['huntUnits', () => legendSection('Hunt units (FWS)', huntUnitStatuses)],
];

const drawShown = (sections: Sections): TemplateResult[] =>
  sections.filter(([key]) => isOverlayOnMap(key)).map(([, section]) => section());

export function renderMapLegend(): void {
  const box = document.getElementById('mapLegend');
  if (!box) return;
  const [shadings, feeds] = [drawShown(shadingSections), drawShown(feedSections)];
  const isEmpty = shadings.length + feeds.length === 0;
  box.hidden = isEmpty && !state.note;
  draw('mapLegendNote', html`${state.note || nothing}`);
  draw('mapLegendSections', html`${shadings}${coverageLine('missing')}${feeds}`);
  draw('mapLegendFoldedNote', html`${coverageNote()?.text ?? nothing}`);
  const legend = box.querySelector('details');
  if (!legend) return;
  legend.hidden = isEmpty;
  foldLegendWhenCramped(legend);
}

/** What the map lacks, above the colours. */
export function noteInLegend(note: string): void {
  if (note === state.note) return;
  state.note = note;
  renderMapLegend();
}
