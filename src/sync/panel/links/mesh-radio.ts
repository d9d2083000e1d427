/** The section of the mesh radio. */
import { errorText } from '../../../core/error-text';
import { translatePlural, translateText } from '../../../core/i18n/translation';
import { moduleState } from '../../../core/module-state';
import { readLocalText, writeLocalText } from '../../../core/storage/local-text';
import { html, nothing } from '../../../ui/markup';
import { getRadioState } from '../../links/link-hooks';
import { teamEvents } from '../../links/team-events';
import type { RadioLinkKind } from '../../radio/connect-radio';
import { getRadioCapabilities } from '../../radio/radio-capabilities';
import { takeFormIdentity } from '../join-form';
import { addressField, field, linkButton, linkSection } from './link-section';

const hostKey = 'quarl-radio-host';
const hostId = 'syncRadioHost';
export const radioSectionId = 'syncRadioSection';

/** What kept the last attempt from beginning. */
const state = moduleState(() => ({ note: '' }));

function describeRadio(): string {
  const radio = getRadioState();
  const { where } = radio;
  if (radio.state === 'ready') {
    return translatePlural(
      'Connected to {v} ({where}) · {nodes} other node known · {contacts} on the map.',
      'Connected to {v} ({where}) · {nodes} other nodes known · {contacts} on the map.',
      radio.nodes,
      { v: radio.name || translateText('the radio'), where, nodes: radio.nodes, contacts: radio.contacts },
    );
  }
  if (radio.state === 'syncing') return translateText('Talking to the radio on {where}…', { where });
  if (radio.state === 'connecting') return translateText('Opening the radio…');
  if (state.note || radio.error) return state.note || radio.error;
  return Object.values(getRadioCapabilities()).some(Boolean)
    ? translateText('Not connected.')
    : translateText('Needs the Android app, the desktop app, or Chrome or Edge on a computer.');
}

const connectButton = (kind: RadioLinkKind, label: string) =>
  linkButton({ label, press: () => connectMeshRadio(kind) });

function ways() {
  const { bluetooth, usb, wifi } = getRadioCapabilities();
  return html`
    <div class="sync-pair">
      ${bluetooth ? connectButton('bluetooth', translateText('Bluetooth')) : nothing}
      ${usb ? connectButton('usb', translateText('USB')) : nothing}
    </div>
    ${
      wifi
        ? html`
            ${addressField({
              id: hostId,
              label: translateText('Wi-Fi radio address'),
              placeholder: translateText('meshtastic.local or 192.168.1.50'),
              value: readLocalText(hostKey) ?? '',
            })}
            ${connectButton('wifi', translateText('Connect Wi-Fi radio'))}
          `
        : nothing
    }
  `;
}

export function meshRadioSection() {
  const text = describeRadio();
  return linkSection({
    id: radioSectionId,
    title: translateText('Meshtastic radio'),
    status: text,
    content: html`
      ${
        getRadioState().state === 'off'
          ? ways()
          : linkButton({ label: translateText('Disconnect radio'), press: disconnectMeshRadio })
      }
      <p class="sync-note">
        ${translateText(
          'Reach teams over LoRa. ATAK users with the Meshtastic plugin and QUARLITH devices on the same channel appear on your map, and anything the radio hears is passed on to your TAK server and nearby TAK devices.',
        )}
      </p>
    `,
  });
}

function say(note: string): void {
  state.note = note;
  teamEvents.radio.tell();
}

/** A chooser that was closed is no failure. */
const isCancelled = (reason: string): boolean => /cancel|chosen|no device selected|no port selected/i.test(reason);

export async function connectMeshRadio(kind: RadioLinkKind): Promise<void> {
  const address = kind === 'wifi' ? field(hostId).value.trim() : '';
  if (kind === 'wifi' && !address) {
    say(translateText("Enter the radio's address."));
    field(hostId).focus();
    return;
  }
  if (address) writeLocalText(hostKey, address);
  takeFormIdentity();
  say('');
  try {
    const { connectRadio } = await import('../../radio/connect-radio');
    const isOpen = await connectRadio(kind, address);
    if (!isOpen && isCancelled(getRadioState().error)) say(translateText('No radio chosen.'));
  } catch (error) {
    say(translateText(errorText(error)));
  }
}

export async function disconnectMeshRadio(): Promise<void> {
  const { disconnectRadio } = await import('../../radio/radio-bridge');
  disconnectRadio();
}
