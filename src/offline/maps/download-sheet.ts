/** The sheet "Download offline map": a region, a ready-made package, or a map from a link. */
import { loadOfflineArchives } from '../../archives/archive-list';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { translateText } from '../../core/i18n/translation';
import { parseUrl } from '../../core/older-browsers';
import { services } from '../../core/services';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, icon } from '../../ui/markup';
import { closePanel, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { openRegionDownload } from '../areas/region-download';
import { followWork, showArchiveStatus, type Work } from './archive-work';
import './download-sheet.css';
import { tellSkippedTiles } from './import-map-file';
import { downloadArchiveFile, isMbtilesLink, isPmtilesLink } from './link-download';
import { packageUrl, renderOfflinePackages } from './map-packages';

/**
 * The sheet opens without waiting for the list of packages. The last outcome is wiped first,
 * unless a download is still running.
 */
export function openDownloadCatalog(): void {
  if (!isDownloading()) showStatus('');
  draw('dlCatalogProviderList', html`${listProviders().map(providerLink)}`);
  openPanelOver('dlCatalogSheet');
  void renderOfflinePackages(downloadPackage);
}

/** Their pages are for choosing a file, whose link the user brings back. */
const listProviders = () =>
  [
    {
      page: services.protomapsPage,
      name: 'Protomaps',
      offer: html`${translateText('Build a custom')} <code>.pmtiles</code> ${translateText('for any area')}`,
    },
    {
      page: services.geofabrikPage,
      name: translateText('Geofabrik'),
      offer: html`${translateText('Regional OpenStreetMap data downloads')}`,
    },
    {
      page: services.bbbikePage,
      name: 'BBBike extract',
      offer: html`${translateText('Custom-area extracts in many formats')}`,
    },
  ].filter(({ page }) => page !== '');

/**
 * The page opens in a new tab, which leaves the app and any running download in place.
 */
const providerLink = ({ page, name, offer }: ReturnType<typeof listProviders>[number]) => html`
  <a class="ui-row" href=${page} target="_blank" rel="noopener">
    <span class="ui-row-text">
      <span class="ui-row-label">${name}</span>
      <span class="ui-row-sub">${offer}</span>
    </span>
    ${icon('chevron_right')}
  </a>
`;

export const closeDownloadCatalog = (): void => closePanel('dlCatalogSheet');

export function pickDownloadRegion(): void {
  closeDownloadCatalog();
  void openRegionDownload();
}

const findField = () => document.querySelector<HTMLInputElement>('#dlCatalogUrl');
const findButton = () => document.querySelector<HTMLButtonElement>('#dlCatalogBtn');
/**
 * The disabled button is the only record that a download runs. openDownloadCatalog and both ways
 * to start a download rely on it, so nothing else should disable that button.
 */
const isDownloading = (): boolean => findButton()?.disabled === true;

/**
 * Aims at this sheet's own status place and not at those of the lists, which are the default.
 */
const showStatus = (text: string): void => showArchiveStatus(text, '#dlCatalogStatus');

/**
 * Puts the package's link in the field and then takes the same path as a pasted link. The running
 * check comes before the field is written, so a click during a download doesn't replace the link
 * in it.
 */
export async function downloadPackage(index: number): Promise<void> {
  const url = packageUrl(index);
  const field = findField();
  if (!url || !field || isDownloading()) return;
  field.value = url;
  document.getElementById('dlCatalogStatus')?.scrollIntoView({ block: 'center' });
  await downloadMapFromUrl();
}

/**
 * Checks the link, claims the button, downloads, then reloads the list before it reports success.
 * Failures are shown both in the sheet and as a toast, and don't reach the caller.
 */
export async function downloadMapFromUrl(): Promise<void> {
  const url = findField()?.value.trim() ?? '';
  if (url === '') return showStatus(translateText('Paste a download URL first.'));
  // The pattern looks only at the start of the text, in either case of letters; parseUrl must then
  // accept the whole of it.
  if (!/^https?:\/\//i.test(url) || !parseUrl(url)) return showStatus(translateText('URL must start with http(s)://'));
  // An unknown ending is only a reason to ask, since a link may lead to a map without naming its
  // type.
  if (!isPmtilesLink(url) && !isMbtilesLink(url) && !(await acceptsUnknownType())) return;
  const button = findButton();
  // Looked at after the question, because another download may have begun while the dialog was
  // open. No await stands between this test and the disabling, so two calls can't both pass.
  if (!button || button.disabled) return;
  button.disabled = true;
  try {
    const download = (work: Work) => downloadArchiveFile(url, work);
    const record = await followWork(translateText('Connecting…'), download, '#dlCatalogStatus');
    // The user stopped it: no message is due, and the button is freed below all the same.
    if (!record) return;
    const { name, size } = record;
    await loadOfflineArchives();
    showStatus(translateText('✓ Imported "{name}" · {v}', { name, v: formatBytes(size) }));
    showToast(translateText('Downloaded "{name}". Find it under My Maps.', { name }), 6000);
    // Comes after the success toast, as a map can arrive whole in every other way and still lack
    // tiles that were off the grid.
    tellSkippedTiles(record);
  } catch (error) {
    console.error('[catalog] download failed', error);
    recordError(error, 'map-link-download');
    const msg = errorText(error);
    const advice =
      '✗ Download failed: {msg}. The host may block cross-origin downloads — try downloading in a browser and using Import.';
    // Written after followWork has removed its progress line, so the advice stays in the sheet
    // when the toast has gone.
    showStatus(translateText(advice, { msg }));
    showToast(translateText('Download failed: {msg}', { msg }), { type: 'error', duration: 8000 });
  } finally {
    // Runs after success, stop and failure alike. Without it the sheet would count as downloading
    // until the button is replaced.
    button.disabled = false;
  }
}

const acceptsUnknownType = (): Promise<boolean> =>
  qConfirm(translateText('That URL does not end in .pmtiles or .mbtiles. Try it anyway?'), {
    title: translateText('Unknown file type'),
    okLabel: translateText('Try anyway'),
  });
