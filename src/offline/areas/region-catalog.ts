/** The preset regions that can be downloaded, and the list in which the user finds one. */

import type { ArchiveBounds } from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { foldText } from '../../core/i18n/search-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { draw, html, icon } from '../../ui/markup';

export type Region = ArchiveBounds & { id: string; name: string };
type TerrainRegionCatalog = { groups: { label: string; regions: Region[] }[] };

const catalogFile = '/data/mapterhorn-regions.json';
const timeLimit = 15_000; // ms

const state = moduleState(() => ({ regionCatalog: null as TerrainRegionCatalog | null }));

/** Fetched once; a failure lets the next call try again. */
export async function loadRegionCatalog(): Promise<TerrainRegionCatalog> {
  if (state.regionCatalog) return state.regionCatalog;
  const response = await fetch(catalogFile, { cache: 'reload', signal: AbortSignal.timeout(timeLimit) });
  if (!response.ok) throw new Error(`region catalog fetch failed: ${response.status}`);
  state.regionCatalog = await response.json();
  return state.regionCatalog as TerrainRegionCatalog;
}

export const findRegion = (id: string): Region | undefined =>
  state.regionCatalog?.groups.flatMap(({ regions }) => regions).find((region) => region.id === id);

export type RegionList = {
  /** The id of the list's element. */
  list: string;
  /** What stands at the end of a row. */
  size(region: Region): string;
  pick(id: string): unknown;
};

/** `query` is looked for in the names of regions and groups. */
export function drawRegionList({ list, size, pick }: RegionList, query = ''): void {
  const wanted = foldText(query.trim());
  const matches = (text: string) => foldText(text).includes(wanted);
  const groups = (state.regionCatalog?.groups ?? [])
    .map(({ label, regions }) => ({ label, regions: regions.filter(({ name }) => matches(name) || matches(label)) }))
    .filter(({ regions }) => regions.length > 0);
  const row = (region: Region) => html`
    <button type="button" class="ui-row" @click=${() => pick(region.id)}>
      <span class="ui-row-text ui-row-label">${region.name}</span>
      <span class="area-region-size">${size(region)}</span>
      ${icon('chevron_right')}
    </button>
  `;
  draw(
    list,
    groups.length > 0
      ? html`${groups.map(
          ({ label, regions }) => html`
            <h3 class="ui-section-title">${label}</h3>
            <div class="ui-group">${regions.map(row)}</div>
          `,
        )}`
      : html`<p class="ui-empty">${translateText('No regions match.')}</p>`,
  );
}

/** Fills a list that has just been opened. `message` tells the console of a failure. */
export async function openRegionList(regionList: RegionList, message: string): Promise<void> {
  try {
    await loadRegionCatalog();
    drawRegionList(regionList);
  } catch (error) {
    console.error(message, error);
    recordError(error, 'region-catalog');
    const text = translateText('Failed to load region catalog: {error}', { error: errorText(error) });
    draw(regionList.list, html`<p class="ui-empty area-danger" role="alert">${text}</p>`);
  }
}
