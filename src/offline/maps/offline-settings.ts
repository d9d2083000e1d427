/** The settings' page of offline maps: the ways to get one, and the list of those that are there. */
import { areArchivesReadable, offlineArchives } from '../../archives/archive-list';
import type { ArchiveRecord } from '../../archives/archive-record';
import { translateHtml, translateText } from '../../core/i18n/translation';
import { draw, html, nothing, repeat, translatedHtml } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { closePanel } from '../../ui/sheets';
import { archiveText, unreadableArchives } from './archive-rows';
import { exportArchiveMBTiles } from './export-archive';
import { removeOfflineArchive } from './remove-archive';
import { useOfflineArchive } from './use-archive';
import './offline-settings.css';

export function renderArchiveList(): void {
  if (!areArchivesReadable()) draw('archiveList', unreadableArchives());
  else if (offlineArchives().length === 0) draw('archiveList', noArchives());
  else draw('archiveList', html`${repeat(offlineArchives(), ({ id }) => id, archiveRow)}`);
}

export const fileTypes = { pmtiles: '<code>.pmtiles</code>', mbtiles: '<code>.mbtiles</code>' };

const noArchives = () => html`
  <p class="ui-empty">
    ${translatedHtml(
      translateHtml('No offline maps yet. Import a {pmtiles} or {mbtiles} file, or download a region.', {}, fileTypes),
    )}
  </p>
`;

const useButton = (id: string) => html`
  <button type="button" class="ui-btn" @click=${() => useOfflineArchive(id)}>${translateText('Use')}</button>
`;

const archiveRow = (record: ArchiveRecord) => html`
  <div class="offline-row" data-archive=${record.id}>
    ${archiveText(record)}
    <div class="offline-row-buttons">
      ${record.kind === 'dem' ? nothing : useButton(record.id)}
      <button
        type="button"
        class="ui-btn"
        title=${translateText('Export as .mbtiles')}
        @click=${() => exportArchiveMBTiles(record.id)}
      >
        .mbtiles
      </button>
      <button type="button" class="ui-btn offline-remove" @click=${() => removeOfflineArchive(record.id)}>
        ${translateText('Remove')}
      </button>
    </div>
  </div>
`;

const startAreaSelect = pageAction('startAreaSelect');

/** The map must be in sight. */
export async function selectAreaFromSettings(): Promise<void> {
  closePanel('settingsModal');
  await startAreaSelect();
}
