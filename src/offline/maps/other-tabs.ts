/** Follows what other tabs do with the saved maps. */
import { onChangeInOtherTab } from '../../archives/archive-changes';
import { areArchivesReadable, loadOfflineArchives, offlineArchives } from '../../archives/archive-list';
import { attempt } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { showToast } from '../../ui/toasts';
import { releaseArchive, renewTerrain } from './remove-archive';

export function followOtherTabs(): void {
  onChangeInOtherTab(() => attempt('archives-other-tab', catchUp));
}

async function catchUp(): Promise<void> {
  const before = offlineArchives();
  await loadOfflineArchives();
  if (!areArchivesReadable()) return;
  const left = new Set(offlineArchives().map(({ id }) => id));
  for (const { id, name } of before) {
    if (left.has(id)) continue;
    if (currentBaseKey() === `archive:${id}`) {
      const message = translateText('"{name}" was removed in another tab. The map shows OpenStreetMap instead.', {
        name,
      });
      showToast(message, { type: 'warn', duration: 8000 });
    }
    await releaseArchive(id);
    await renewTerrain(id);
  }
}
