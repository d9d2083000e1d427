/** Asks once for the permission with which a recording survives the end of the app. */
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';
import { showChooser } from '../../ui/dialogs';
import { waitUntilVisible } from '../../ui/permissions/permission-requests';
import { showToast } from '../../ui/toasts';

/**
 * Holds '1' once the question is settled, which doesn't mean that the permission was given.
 */
const askedKey = 'quarlith_bg_location_asked_v1';

export async function askForBackgroundLocation(): Promise<void> {
  const { location } = host();
  if (readLocalText(askedKey) === '1') return;
  const status = await location?.backgroundLocationStatus?.().catch(() => null); // asked at the next recording
  // These returns leave the key unwritten, so a later recording checks again: the status may have
  // failed, or the permission for use in the foreground may still be lacking, and the wider one
  // builds on it.
  if (!status?.needed || status.granted || !status.foregroundGranted) return;
  const label = status.optionLabel || 'Allow all the time';
  const redirect = status.settingsRedirect
    ? ` On this Android version, choose ${label} on the Location permission screen that opens next.`
    : '';
  const answer = await showChooser({
    title: translateText('Keep recording if the app closes?'),
    // In English on every device, like the screen of the system that it is about.
    subtitle: `QUARLITH collects location data to record GPS tracks and support Search & Rescue / field mapping even when the app is closed or not in use. A location foreground service already continues recording with the screen off; ${label} also lets a track and field presence survive Android shutting the app down on a long search or hike.${redirect}`,
    options: [
      { label, icon: 'perm_geo', value: 'grant' },
      { label: translateText('Not now'), icon: 'close', value: '' },
    ],
  });
  // Any other answer skips to the last line and is remembered, so "Not now" ends the asking for
  // good.
  if (answer === 'grant') {
    try {
      await location?.requestBackgroundLocation?.();
    } catch {
      const message = translateText(
        'Could not open "{optionLabel}" — set it in Android Settings ▸ Apps ▸ QUARLITH ▸ Permissions ▸ Location.',
        { optionLabel: label },
      );
      showToast(message, { type: 'error', duration: 6000 });
      // Leaves before the key is written, so the question comes back at the next recording.
      return;
    }
    // The request can lead to a system screen that covers the app. The key is written only after
    // the return, whatever was chosen there.
    await waitUntilVisible();
  }
  writeLocalText(askedKey, '1');
}
