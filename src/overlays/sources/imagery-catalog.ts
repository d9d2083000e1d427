/** A list of imagery services of the world, from which the user adds map sources without typing an address. */

import { errorText } from '../../core/error-text';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { foldText } from '../../core/i18n/search-text';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { insecureLinkNotice } from '../../core/insecure-links';
import { moduleState } from '../../core/module-state';
import { draw, html, icon, nothing } from '../../ui/markup';
import { closePanel, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import type { CustomSource } from './custom-source';
import { queryValue, serviceAddress, tileTemplate } from './source-address';
import { customSources, newSourceId, onSourcesChange } from './source-store';
import { addAndShowSource } from './source-switch';
import './imagery-catalog.css';

/**
 * Only `id` and `type` are certain. The code that reads the others has to cope with their absence,
 * for instance by showing `id` where `name` is missing.
 */
type ImageryCatalogEntry = {
  id: string;
  name?: string;
  /** `tms` for addresses of tiles, `wms`; others can't be shown. */
  type: string;
  category?: string;
  country_code?: string;
  description?: string;
  /** The recommended one of its area. */
  best?: boolean;
  default?: boolean;
  zoomExtent?: [minZoom: number, maxZoom: number];
  template?: string;
};

/**
 * Limits the rows drawn, not the matches counted: with 1000 matches, `shown` holds 400,
 * `foundCount` is 1000 and the list ends by saying that 600 more exist.
 */
const mostRows = 400;

/**
 * `entries` stays undefined until a load succeeds, and other functions take that as the sign that
 * there is nothing to list yet. The buttons in the list pass a position in `shown`, so whoever
 * replaces `shown` must draw the list again.
 */
const state = moduleState(() => ({
  loading: undefined as Promise<ImageryCatalogEntry[]> | undefined,
  entries: undefined as ImageryCatalogEntry[] | undefined,
  /** Those in the list, in its order. */
  shown: [] as ImageryCatalogEntry[],
  foundCount: 0,
}));

const showStatus = (text: string): void => draw('imageryStatus', html`${text}`);
/**
 * A missing element gives an empty string, which `findImagery` takes as no restriction.
 */
const choiceIn = (id: string): string =>
  document.querySelector<HTMLInputElement | HTMLSelectElement>(`#${id}`)?.value ?? '';

/** A load that failed is tried again the next time. */
function loadImageryCatalog(): Promise<ImageryCatalogEntry[]> {
  // The promise itself is kept, so opening the dialog twice during a load makes one request, and
  // later openings reuse the result. The error is thrown on, for `openImageryCatalog` to show.
  state.loading ??= fetchCatalog().catch((error) => {
    state.loading = undefined;
    throw error;
  });
  return state.loading;
}

async function fetchCatalog(): Promise<ImageryCatalogEntry[]> {
  showStatus(translateText('Loading catalog…'));
  const response = await fetch('/data/imagery.json', { signal: AbortSignal.timeout(60_000) });
  // `fetch` rejects only when no response comes. An answer such as 404 has to be turned into an
  // error here, or its body would be read as the catalog.
  if (!response.ok) throw new Error(`imagery.json HTTP ${response.status}`);
  const entries: ImageryCatalogEntry[] = await response.json();
  showStatus(translateText('{v} sources available', { v: formatNumber(entries.length) }));
  state.entries = entries;
  return entries;
}

export async function openImageryCatalog(): Promise<void> {
  openPanelOver('imageryCatalogDialog');
  try {
    listCountries(await loadImageryCatalog());
  } catch (error) {
    showStatus(translateText('Could not load catalog: {message}', { message: errorText(error) }));
    return;
  }
  // Runs at every opening, with whatever the filter inputs still hold, and replaces the status
  // about available sources with the number of matches.
  filterImageryCatalog();
}

export const closeImageryCatalog = (): void => closePanel('imageryCatalogDialog');

function listCountries(entries: ImageryCatalogEntry[]): void {
  const menu = document.querySelector<HTMLSelectElement>('#imageryCountry');
  // More than one option means that an earlier opening has filled the menu. Without this check
  // each opening would append all countries again.
  if (!menu || menu.options.length > 1) return;
  // An empty array vanishes in `flatMap`, so entries without a country add nothing. The option's
  // value keeps the code as the catalog writes it, because `findImagery` compares it exactly; only
  // the label is in capitals.
  const codes = new Set(entries.flatMap(({ country_code }) => country_code || []));
  menu.append(...[...codes].sort().map((code) => new Option(code.toUpperCase(), code)));
}

export function filterImageryCatalog(): void {
  // Typing in the filters before the catalog has come does nothing; `openImageryCatalog` applies
  // them once it's there.
  if (!state.entries) return;
  const choice = {
    text: foldText(choiceIn('imagerySearch')),
    type: choiceIn('imageryType'),
    category: choiceIn('imageryCategory'),
    country: choiceIn('imageryCountry'),
  };
  const found = findImagery(state.entries, choice);
  state.shown = found.slice(0, mostRows);
  state.foundCount = found.length;
  drawList();
  const count = { v: formatNumber(found.length) };
  showStatus(translatePlural('{v} match', '{v} matches', found.length, count));
}

type Choice = { text: string; type: string; category: string; country: string };

/** The recommended ones first. */
function findImagery(entries: ImageryCatalogEntry[], choice: Choice): ImageryCatalogEntry[] {
  // Gives 3 for an entry that is both `best` and `default`, 2 for `best` alone, 1 for `default`
  // alone and 0 for the rest. Equal ranks are sorted by name.
  const rank = (entry: ImageryCatalogEntry): number => (entry.best ? 2 : 0) + (entry.default ? 1 : 0);
  // Folded in the same way as the search text, or the two wouldn't match. The search text is
  // looked for as one piece, so several words must stand next to each other in this order. An
  // empty one matches every entry.
  const words = ({ name = '', description = '', id, country_code = '' }: ImageryCatalogEntry): string =>
    foldText([name, description, id, country_code].join(' '));
  // `filter` returns a new array, so the sorting leaves the order of `state.entries` alone.
  return entries
    .filter(
      (entry) =>
        (!choice.type || entry.type === choice.type) &&
        (!choice.category || entry.category === choice.category) &&
        (!choice.country || entry.country_code === choice.country) &&
        words(entry).includes(choice.text),
    )
    .sort((a, b) => rank(b) - rank(a) || (a.name ?? '').localeCompare(b.name ?? ''));
}

function drawList(): void {
  const moreCount = state.foundCount - state.shown.length;
  // Collected once per drawing, so that each row needs only a lookup instead of a walk through all
  // sources of the user.
  const present = new Set(customSources().map(sourceAddress));
  draw(
    'imageryList',
    state.shown.length
      ? html`
          <div class="ui-group">${state.shown.map((entry, position) => entryRow(entry, position, present))}</div>
          ${moreCount > 0 ? html`<p class="ui-empty">${translateText('{n} more — refine filters to see them', { n: formatNumber(moreCount) })}</p>` : nothing}
        `
      : html`<p class="ui-empty">${translateText('No matches.')}</p>`,
  );
}

/** Two with the same address show the same. */
const sourceAddress = (source: CustomSource): string => `${source.url} ${source.kind === 'wms' && source.layers}`;

function entryRow(entry: ImageryCatalogEntry, position: number, present: Set<string>) {
  const { id, name = id, type, category, country_code, zoomExtent } = entry;
  const zooms = zoomExtent && `z${zoomExtent[0]}–${zoomExtent[1]}`;
  // The menu of categories already holds their readable names, so the label is taken from its
  // option. `CSS.escape` keeps quotes in a category from breaking the selector. Without such an
  // option, the category itself is shown.
  const categoryName = document.querySelector(`#imageryCategory [value="${CSS.escape(category ?? '')}"]`)?.textContent;
  const details = [
    type.toUpperCase(),
    category && (categoryName ?? category),
    country_code?.toUpperCase(),
    zooms,
  ].filter(Boolean);
  // Built only to compare its address; a click builds another. For an entry that can't be shown
  // this is a string, so the row keeps its Add button, and a click tells the reason.
  const source = toSource(entry);
  const isPresent = typeof source === 'object' && present.has(sourceAddress(source));
  const mark = entry.best ? 'star' : entry.default ? 'check' : undefined;
  // `aria-disabled` only announces the state: the button keeps its focus and still receives
  // clicks, which is why the click handler has to check `isPresent` itself.
  return html`
    <div class="ui-row" translate="no">
      <span class="ui-row-text">
        <span class="ui-row-label">${name} ${mark ? icon(mark, 18) : nothing}</span>
        <span class="ui-row-sub">${details.join(' · ')}</span>
      </span>
      <button
        type="button"
        class="ui-btn"
        aria-disabled=${isPresent}
        aria-label=${isPresent ? translateText('Added: {name}', { name }) : `${translateText('Add')}: ${name}`}
        @click=${() => isPresent || addImageryFromCatalog(position)}
      >
        ${isPresent ? icon('check') : translateText('Add')}
      </button>
    </div>
  `;
}

export function addImageryFromCatalog(position: number): void {
  // Undefined when the position lies outside the list, and then nothing happens.
  const entry = state.shown[position];
  if (!entry) return;
  const source = toSource(entry);
  if (typeof source === 'string') showToast(source, { type: 'warn' });
  else addAndShowSource(source);
}

/** Or why it can't be one. */
function toSource({ id, name = id, type, template = '' }: ImageryCatalogEntry): CustomSource | string {
  const common = { id: newSourceId(), kind: 'wms', name, opacity: 70, visible: true } as const;
  // Found out first but returned last: a missing template or an unsupported type is reported
  // before an insecure link.
  const notice = insecureLinkNotice(template);
  if (type === 'tms') {
    if (!template) return translateText('Source has no URL template');
    return notice ?? { ...common, service: 'wmts', url: tileTemplate(template), layers: '', format: 'image/png' };
  }
  if (type !== 'wms') return translateText('Source type not supported: {type}', { type });
  const layers = queryValue(template, 'layers') ?? '';
  // `||` also replaces an empty `format=` in the address with `image/png`, whereas `layers` may
  // stay empty.
  const format = queryValue(template, 'format') || 'image/png';
  return notice ?? { ...common, service: 'wms', url: serviceAddress(template), layers, format };
}

// Sources can also change outside this dialog, and the marks of what is present must follow. Only
// the drawing is repeated, not the filtering, so rows and their positions stay the same.
onSourcesChange(() => {
  if (state.entries) drawList();
});
