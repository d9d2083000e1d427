/** The offer to move offline maps out of the browser's capped storage, in the Android shell. */
import { loadOfflineArchives } from '../../archives/archive-list';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, icon, nothing } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import { type MoveProgress, type MoveSummary, moveAllArchivesToNative } from '../downloads/move-archives';
import { followWork, type Work } from './archive-work';

type MovableArchives = { count: number; bytes: number };

export function renderMoveToDeviceNotice({ count, bytes }: MovableArchives): void {
  document.getElementById('mapDataMigrate')?.toggleAttribute('hidden', count === 0);
  const size = formatBytes(bytes);
  const notice = () => html`
    <p class="mapdata-notice">
      ${icon('warning')}
      <span>
        <b>${translatePlural('{n} map is', '{n} maps are', count)}</b>
        ${translateText(
          "still stored inside the app's browser storage ({size}), which is capped no matter how much free space the device has. Moving them to device storage frees that cap for everything else.",
          { size },
        )}
      </span>
    </p>
    <button
      type="button"
      id="mapDataMigrateBtn"
      class="ui-btn primary mapdata-wide"
      @click=${() => moveArchivesToDevice({ count, bytes })}
    >
      ${translatePlural('Move {n} map to device storage', 'Move {n} maps to device storage', count)}
    </button>
    <p id="mapDataMigrateProgress" role="status"></p>
  `;
  draw('mapDataMigrate', count > 0 ? notice() : nothing);
}

export async function moveArchivesToDevice({ count, bytes }: MovableArchives): Promise<void> {
  const question = translatePlural(
    'Move {n} offline map ({size}) to device storage?',
    'Move {n} offline maps ({size}) to device storage?',
    count,
    { size: formatBytes(bytes) },
  );
  const explanation = translateText(
    'Each map is copied, checked, and only then removed from the old location — nothing is deleted until its copy is verified. Keep the app open; this can take a few minutes.',
  );
  const title = translateText('Move to device storage');
  if (!(await qConfirm(`${question}\n\n${explanation}`, { title, okLabel: translateText('Move') }))) return;
  const button = document.querySelector<HTMLButtonElement>('#mapDataMigrateBtn');
  if (button) button.disabled = true;
  try {
    const move = ({ stop, show }: Work) => {
      const onProgress = ({ name, copied, total }: MoveProgress) => {
        const words = { name, fmt: formatBytes(copied), fmt2: formatBytes(total) };
        show(translateText('Moving "{name}" — {fmt} of {fmt2}', words));
      };
      return moveAllArchivesToNative(onProgress, stop);
    };
    const summary = await followWork(title, move, '#mapDataMigrateProgress');
    if (summary) tellOutcome(summary, count);
  } catch (error) {
    recordError(error, 'move-archives');
    const message = translateText('Move failed: {error}', { error: errorText(error) });
    showToast(message, { type: 'error', duration: 7000 });
  } finally {
    if (button) button.disabled = false;
    await loadOfflineArchives();
  }
}

function tellOutcome({ moved, bytes, failed }: MoveSummary, count: number): void {
  const size = formatBytes(bytes);
  if (failed.length > 0) {
    const success = translatePlural(
      'Moved {moved} of {n} map ({size}).',
      'Moved {moved} of {n} maps ({size}).',
      count,
      { moved, size },
    );
    const rest = translatePlural(
      '{n} could not be moved and is untouched.',
      '{n} could not be moved and are untouched.',
      failed.length,
    );
    showToast(`${success} ${rest}`, { type: 'warn', duration: 10_000 });
  } else if (moved > 0) {
    const words = { moved, fmt: size };
    showToast(
      translatePlural(
        'Moved {moved} map ({fmt}) to device storage',
        'Moved {moved} maps ({fmt}) to device storage',
        moved,
        words,
      ),
      6000,
    );
  }
}
