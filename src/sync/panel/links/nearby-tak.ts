/** The section of the local TAK network, which joins by itself where the shell can. */
import { host } from '../../../core/host';
import { translateText } from '../../../core/i18n/translation';
import { settings } from '../../../core/settings/settings';
import { saveSettings } from '../../../core/settings/settings-storage';
import { html, nothing } from '../../../ui/markup';
import { teamEvents } from '../../links/team-events';
import { getLocalTakNetworkInfo, getLocalTakNetworkStatus, isLocalTakNetworkSupported } from '../../tak/local-network';
import { linkSection } from './link-section';

function describeNetwork(): string {
  if (!isLocalTakNetworkSupported()) {
    return translateText('Needs the Android or desktop app — a browser cannot join the local network.');
  }
  if (!settings.localTakMesh) return translateText('Off.');
  const status = getLocalTakNetworkStatus();
  const { address = '', receiving = true } = getLocalTakNetworkInfo() ?? {};
  if (status === 'reconnecting') return translateText('Rejoining…');
  if (status === 'closed') return translateText('Not connected');
  if (status !== 'open') return translateText('Starting…');
  if (!receiving) {
    return translateText('On — sending only while another TAK app on this device is listening.');
  }
  return address ? translateText('On — joined at {address}.', { address }) : translateText('On.');
}

const loopbackAdvice = (): string =>
  translateText(
    'ATAK on this same tablet or phone: turn on Settings ▸ Network Preferences ▸ Network Connection Preferences ▸ Multicast Traffic Loopback in ATAK, or QUARLITH cannot hear it.',
  );

export function nearbyTakSection() {
  const isPossible = isLocalTakNetworkSupported();
  const isOn = isPossible && settings.localTakMesh;
  return linkSection({
    id: 'syncNearbySection',
    title: translateText('Nearby TAK devices'),
    status: describeNetwork(),
    content: html`
      <label class="ui-row">
        <span class="ui-row-text">
          <span class="ui-row-label">${translateText('Nearby ATAK / WinTAK / iTAK')}</span>
          <span class="ui-row-sub">
            ${translateText('Joins TAK devices on this Wi-Fi automatically, alongside Team Sync. No setup.')}
          </span>
        </span>
        <input
          type="checkbox"
          class="ui-switch"
          .checked=${isOn}
          ?disabled=${!isPossible}
          @change=${(event: Event) => toggleLocalTakMesh((event.target as HTMLInputElement).checked)}
        />
      </label>
      ${isOn && host().kind === 'android' ? html`<p class="sync-note">${loopbackAdvice()}</p>` : nothing}
    `,
  });
}

export async function toggleLocalTakMesh(isOn: boolean): Promise<void> {
  settings.localTakMesh = isOn;
  void saveSettings();
  teamEvents.status.tell();
  const { applyLocalTakNetworkSetting } = await import('../../tak/local-start');
  await applyLocalTakNetworkSetting();
}
