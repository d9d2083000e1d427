/** The sheet that explains what the style tweaks draw. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { draw, html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { closePanel, openPanelOver } from '../../ui/sheets';
import { type StyleTweakEntry, type StyleTweakLegendRow, styleTweakGroups } from './catalogue';
import { poiIconDataUrl, poiIconTable } from './poi-icons';
import { isStyleTweakActive } from './tweak-choice';
import './legend-sheet.css';

type Swatch = (first: string, second: string | null) => TemplateResult;

/**
 * The kind picks the CSS class, and the colours go in as custom properties for the style sheet to
 * use. Without a second colour, that property is transparent.
 */
const swatch = (kind: string, first: string, second: string | null, content: unknown = nothing) => html`
  <span class="legend-swatch legend-swatch--${kind}" style="--first:${first};--second:${second ?? 'transparent'}"
    >${content}</span
  >
`;

const noteSign = (): TemplateResult => icon('info', 16);

/**
 * What `second` means depends on the kind. A fill without it uses the first colour again, a label
 * gets white, and for an icon it is no colour at all but the name of the glyph. The colour in the
 * icon table wins over that of the row, so the legend matches the table where it has an entry.
 */
const legendSwatches: Record<StyleTweakLegendRow[0], Swatch> = {
  line: (first, second) => swatch('line', first, second),
  dash: (first, second) => swatch('dash', first, second),
  rail: (first, second) => swatch('rail', first, second),
  fill: (first, second) => swatch('fill', first, second ?? first),
  label: (first, second) => swatch('label', first, second ?? '#ffffff', translateText('Abc')),
  icon: (color, kind) => {
    const painted = poiIconTable.get(`ql-ico-${kind}`)?.color ?? color;
    return html`<img src=${poiIconDataUrl(kind ?? '', painted)} alt="" width="22" height="22" />`;
  },
  note: noteSign,
};

/**
 * The sample is hidden from screen readers because the text beside it carries the meaning. Texts
 * are translated here, at the time of drawing.
 */
const legendRow = ([kind, first, second, text]: StyleTweakLegendRow) => html`
  <li class=${kind === 'note' ? 'legend-note' : ''}>
    <span class="legend-cell" aria-hidden="true">${legendSwatches[kind](first ?? 'transparent', second)}</span>
    <span>${translateText(text)}</span>
  </li>
`;

/**
 * The badge shows the state at the time of drawing. The list is drawn again at each opening, which
 * brings it up to date.
 */
const legendEntry = ({ key, label, legend }: StyleTweakEntry) => html`
  <h4 class="legend-entry">
    ${label}${isStyleTweakActive(key) ? html` <span class="ui-badge">${translateText('On')}</span>` : nothing}
  </h4>
  <ul>
    ${legend.map(legendRow)}
  </ul>
`;

/**
 * Only marked here, and translated when the row is drawn; a translation made while the module
 * loads would keep the language of that moment.
 */
const goodToKnow = [
  markForTranslation(
    'Tweaks draw over ANY basemap — including satellite and downloaded maps — and stay on when you switch. Vector detail enters the tiles progressively: highways from z5, side roads z9, trails/tracks z13, business/campground POIs z14; everything overzooms sharp to z22.',
  ),
  markForTranslation(
    'Contours generate from terrain data (interval picker under the toggle; unit follows your elevation setting). Peaks / fishing / boat launches load live from OpenStreetMap the first time; every area you view is stored on the device and renders offline afterwards.',
  ),
];

const legendGroup = (title: string, content: unknown) => html`
  <section class="legend-group">
    <h3 class="ui-section-title">${title}</h3>
    <div class="ui-group">${content}</div>
  </section>
`;

export function openMapLegend(): void {
  // The name of the group is translated by itself and then set into the translated title, so each
  // language can choose its place.
  const groups = styleTweakGroups().map(({ group, entries }) =>
    legendGroup(translateText('{group} — styling tweaks', { group: translateText(group) }), entries.map(legendEntry)),
  );
  // Notes reuse the row of the legend. Their kind shows a fixed sign and ignores both colours,
  // hence the nulls.
  const notes = goodToKnow.map((text) => legendRow(['note', null, null, text]));
  draw('mapLegendList', html`${groups} ${legendGroup(translateText('Good to know'), html`<ul>${notes}</ul>`)}`);
  const list = document.getElementById('mapLegendList');
  if (list) list.tabIndex = 0; // the arrow keys scroll it, though nothing in it can be pressed
  openPanelOver('mapLegendSheet');
  // Comes after the opening, because an element that is not laid out cannot be scrolled. It undoes
  // the position left from the last time.
  list?.scrollTo(0, 0);
}

/**
 * Closes the same sheet that `openMapLegend` opens; the drawn list stays until the next opening
 * replaces it.
 */
export const closeMapLegend = (): void => closePanel('mapLegendSheet');
