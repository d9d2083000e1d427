/** What the lists of offline maps have in common: the text of a row, and bringing a row into sight. */
import { archiveName } from '../../archives/archive-list';
import { type ArchiveRecord, isRasterTileType } from '../../archives/archive-record';
import { formatBytes } from '../../core/format-bytes';
import { translateText } from '../../core/i18n/translation';
import { isDisplayed } from '../../core/older-browsers';
import { html, icon, nothing } from '../../ui/markup';
import './archive-rows.css';

/** `facts` are added to those that every list names. */
export function archiveText(record: ArchiveRecord, facts: string[] = []) {
  const { id, size, minZoom, maxZoom, tileType, tileTypeName, sourceMeta } = record;
  const name = archiveName(id) ?? record.name;
  const kind = isRasterTileType(tileType) ? [] : [translateText('vector')];
  // A download that missed many of its tiles says so for as long as it is kept.
  const warning = typeof sourceMeta?.warning === 'string' ? sourceMeta.warning : '';
  return html`
    <span class="ui-row-text">
      <span class="ui-row-label archive-name" title=${name}>${name}</span>
      <span class="ui-row-sub">
        ${[formatBytes(size), `z${minZoom}–${maxZoom}`, tileTypeName, ...kind, ...facts].join(' · ')}
      </span>
      ${warning ? html`<span class="archive-warning">${icon('warning', 16)}<span>${warning}</span></span>` : nothing}
    </span>
  `;
}

/** When the records can't be read, "no maps" would be a false alarm. */
export const unreadableArchives = () => html`
  <p class="ui-empty" role="alert">
    ${translateText('The list of offline maps could not be read. The maps are still on this device: reload the app to try again.')}
  </p>
`;

/** A new archive stands at the end of the lists. */
export function revealArchive(id: string): void {
  for (const row of document.querySelectorAll<HTMLElement>('[data-archive]')) {
    if (row.dataset.archive !== id || !isDisplayed(row)) continue;
    row.scrollIntoView({ block: 'nearest' });
    row.classList.add('archive-new');
    row.addEventListener('animationend', () => row.classList.remove('archive-new'), { once: true });
  }
}
