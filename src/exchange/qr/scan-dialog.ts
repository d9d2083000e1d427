/** A dialog with what the camera sees, while something looks for codes in it. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { openDialogBox } from '../../ui/dialogs';
import { html, nothing } from '../../ui/markup';
import './qr-dialogs.css';

const state = moduleState(() => ({ cancel: undefined as (() => void) | undefined }));

export const cancelScan = (): void => state.cancel?.();

type ScanDialog = {
  /** Begins the ids of the dialog's parts: `…Modal`, `…Video` and `…Progress`. */
  prefix: string;
  title: string;
  hint?: string;
};

/** Null when the user has closed the dialog: closing it in any way ends the scan. */
export async function scanInDialog<Result>(
  dialog: ScanDialog,
  scan: (video: HTMLVideoElement, signal: AbortSignal) => Promise<Result>,
): Promise<Result | null> {
  const end = new AbortController();
  const closed = openDialogBox<void>(`${dialog.prefix}Modal`, undefined, (close) => {
    state.cancel = close;
    return content(dialog);
  });
  void closed.then(() => end.abort());
  const close = state.cancel;
  try {
    return await scan(document.getElementById(`${dialog.prefix}Video`) as HTMLVideoElement, end.signal);
  } catch (error) {
    if (end.signal.aborted) return null;
    throw error;
  } finally {
    close?.();
  }
}

const content = ({ prefix, title, hint }: ScanDialog) => html`
  <h2 class="q-dlg-title">${title}</h2>
  ${hint ? html`<p class="q-dlg-msg">${hint}</p>` : nothing}
  <video id="${prefix}Video" class="map-scan-video" playsinline muted></video>
  <p id="${prefix}Progress" class="map-qr-progress" role="status">${translateText('Looking for a code…')}</p>
  <div class="q-dlg-btns">
    <button type="button" class="q-dlg-btn" data-act="ok" @click=${cancelScan}>${translateText('Cancel')}</button>
  </div>
`;
