/** The section of the TAK server. */
import { translateText } from '../../../core/i18n/translation';
import { services } from '../../../core/services';
import { writeLastingText } from '../../../core/storage/lasting-text';
import { readLocalText } from '../../../core/storage/local-text';
import { html, nothing } from '../../../ui/markup';
import { pageAction } from '../../../ui/page-actions';
import { showToast } from '../../../ui/toasts';
import { bridgePorts, readLinkAddress } from '../../links/link-address';
import { getTakServerStatus } from '../../links/link-hooks';
import { teamEvents } from '../../links/team-events';
import { sharePosition } from '../../session/share-position';
import { discoverSyncBridge } from '../find-bridge';
import { takeFormIdentity } from '../join-form';
import { addressField, linkButton, linkSection, requireText, runLinkAction, statusText } from './link-section';

const choiceKey = 'quarlith_tak_choice';
const addressKey = 'quarlith_tak_own_url';
const addressId = 'syncTakUrl';

/** `quarl` is the server of this deployment, which not every one has. */
const serverChoice = (): 'quarl' | 'own' => (services.takRelay && readLocalText(choiceKey) !== 'own' ? 'quarl' : 'own');

export function onSyncTakChoiceChange(choice: string): void {
  writeLastingText(choiceKey, choice);
  teamEvents.status.tell();
}

const connectedText = (): string =>
  serverChoice() === 'own'
    ? translateText('Connected to your TAK server at {url}', { url: readLocalText(addressKey) ?? '' })
    : translateText('Connected to the QUARLITH TAK server');

export function takServerSection() {
  const status = getTakServerStatus();
  const isConnected = status === 'open' || status === 'reconnecting';
  return linkSection({
    id: 'syncTakSection',
    title: translateText('TAK server'),
    status: statusText(status),
    content: isConnected
      ? html`
          <p role="status">${status === 'open' ? connectedText() : statusText(status)}</p>
          ${linkButton({ label: translateText('Disconnect TAK Server'), press: disconnectSyncTAK })}
        `
      : setUp(),
  });
}

const choiceField = () => html`
  <label class="sync-field">
    <span>${translateText('Server')}</span>
    <select class="ui-field" aria-label=${translateText('Which TAK server to connect to')} @change=${(event: Event) => onSyncTakChoiceChange((event.target as HTMLSelectElement).value)}>
      <option value="quarl" ?selected=${serverChoice() === 'quarl'}>${translateText('QUARLITH TAK server')}</option>
      <option value="own" ?selected=${serverChoice() === 'own'}>${translateText('Custom TAK Server')}</option>
    </select>
  </label>
`;

const setUp = () => html`
  ${services.takRelay ? choiceField() : nothing}
  <div id="syncTakOwn" ?hidden=${serverChoice() !== 'own'}>
    ${addressField({
      id: addressId,
      label: translateText('Relay address'),
      placeholder: `ws://192.168.1.100:${bridgePorts.tak}`,
      value: readLocalText(addressKey) ?? '',
    })}
    ${linkButton({
      label: translateText('Find server on this network'),
      press: () => discoverSyncBridge(addressId, bridgePorts.tak),
    })}
  </div>
  ${linkButton({ label: translateText('Connect TAK Server'), press: connectSyncTAK, work: 'connectSyncTAK', isPrimary: true })}
  <p class="sync-note">
    ${translateText(
      'Shares your position, markers and chat with everyone on that TAK server, and shows theirs on your map. Nothing is sent until you connect.',
    )}
  </p>
  ${ownServerNote()}
`;

const openHelp = pageAction<[query: string]>('openHelp');

/** Where the user learns more: in the documentation of this deployment, or in the help. */
function ownServerLink() {
  const name = translateText('Run your own TAK server');
  return services.documentation
    ? html`<a class="sync-docs" href=${services.documentation} target="_blank" rel="noopener noreferrer">${name}</a>`
    : html`<button type="button" class="sync-docs" @click=${() => openHelp('own TAK server')}>${name}</button>`;
}

const ownServerNote = () => html`
  <p class="sync-note">
    ${translateText("Running your own keeps your team's data on your own hardware — see")}
    ${ownServerLink()}${
      services.takRelay
        ? ` ${translateText(
            'in the docs. Your server and the QUARLITH one are independent: connecting to one does not disconnect the other, and positions are not forwarded between them.',
          )}`
        : '.'
    }
  </p>
`;

/** Null after the user was told what is missing. */
const chosenAddress = (): string | null =>
  serverChoice() === 'quarl'
    ? services.takRelay
    : requireText(addressId, translateText('Enter your TAK server’s relay address'));

export async function connectSyncTAK(): Promise<void> {
  const typed = chosenAddress();
  if (!typed) return;
  await runLinkAction('connectSyncTAK', {
    waiting: translateText('Connecting to the TAK server…'),
    async run() {
      const isOwn = serverChoice() === 'own';
      const url = isOwn ? readLinkAddress(typed, 'tak') : typed;
      if (isOwn) writeLastingText(addressKey, url);
      takeFormIdentity();
      const { connectTakServer } = await import('../../tak/server-link');
      await connectTakServer(url);
      sharePosition();
      showToast(translateText('TAK server connected — sharing position, markers and chat'));
    },
    cancel: disconnectSyncTAK,
    failure: (error) => translateText('TAK server connect failed: {error}', { error }),
  });
}

export async function disconnectSyncTAK(): Promise<void> {
  const { disconnectTakServer } = await import('../../tak/server-link');
  disconnectTakServer();
}
