/** The tab with the friends on the account service: who is online, who asks, and invites into a session. */
import { translateText } from '../../core/i18n/translation';
import { unknownName } from '../../core/i18n/unknown-name';
import { moduleState } from '../../core/module-state';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, icon, nothing, repeat, type TemplateResult } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { joinDetails } from '../../ui/records/record-row';
import { showToast } from '../../ui/toasts';
import { isSignedIn } from '../session/account-state';
import { type FriendRecord, friendLastSeenText, type SyncInvite, sortFriends, splitFriends } from './friends';
import {
  acceptFriend,
  areFriendsStale,
  declineFriend,
  friendsCacheAge,
  getFriends,
  getSyncInvites,
  removeFriend,
  sendFriendRequest,
} from './presence';
import { acceptSyncInvite, inviteFriendToSync, isInvited } from './sync-invites';
import './friends-tab.css';

const showAuthGate = pageAction('showAuthGate');

const state = moduleState(() => ({
  /** What was pressed and isn't done yet: pressing again does nothing. */
  awaited: new Set<string>(),
  /** What the last request for a new friend has come to. */
  note: '',
}));

async function runOnce(press: string, run: () => Promise<unknown>): Promise<void> {
  if (state.awaited.has(press)) return;
  state.awaited.add(press);
  renderFriendsTab();
  try {
    await run();
  } finally {
    state.awaited.delete(press);
    renderFriendsTab();
  }
}

// What the buttons do

export const addFriendByEmail = (): Promise<void> =>
  runOnce('add', async () => {
    const field = document.getElementById('friendEmail') as HTMLInputElement;
    const email = field.value.trim();
    state.note = '';
    if (!email) {
      showToast(translateText('Enter an email address'), { type: 'warn' });
      field.focus();
      return;
    }
    const { ok, status, error } = await sendFriendRequest(email);
    if (error === 'invalid_email') {
      showToast(translateText('That does not look like an email address'), { type: 'warn' });
    } else if (!ok && (status < 400 || status >= 500 || [401, 429].includes(status))) {
      showToast(translateText('Could not send that request'), { type: 'error' });
    } else {
      // The same for every address: nobody learns who has an account.
      field.value = '';
      state.note = translateText("Request sent — they'll see it next time they open QUARLITH");
    }
  });

export const acceptFriendRequest = (id: string): Promise<void> =>
  runOnce(`accept ${id}`, async () => {
    const { ok } = await acceptFriend(id);
    if (ok) showToast(translateText('Friend added'));
    else showToast(translateText('Could not accept that request'), { type: 'error' });
  });

export const declineFriendRequest = (id: string): Promise<void> => runOnce(`decline ${id}`, () => declineFriend(id));

export async function removeFriendConfirm(id: string): Promise<void> {
  const answers = { title: translateText('Remove friend'), okLabel: translateText('Remove'), danger: true };
  if (await qConfirm(translateText('Remove this friend?'), answers))
    await runOnce(`remove ${id}`, () => removeFriend(id));
}

const inviteFriend = (id: string): Promise<void> => runOnce(`invite ${id}`, () => inviteFriendToSync(id));
const joinByInvite = (id: string): Promise<void> => runOnce(`join ${id}`, () => acceptSyncInvite(id));

// The tab

export function renderFriendsTab(): void {
  draw('teamFriendsTab', isSignedIn() ? friendLists() : signInCard());
}

const signInCard = () => html`
  <div class="friends-signed-out">
    ${icon('team', 26)}
    <h3>${translateText('Sign in to add friends')}</h3>
    <p>
      ${translateText('See who is online and invite friends to Team Sync. Roster works without an account.')}
    </p>
    <button type="button" class="ui-btn primary" @click=${() => showAuthGate()}>${translateText('Sign in')}</button>
  </div>
`;

function friendLists() {
  const { accepted, incoming, outgoing } = splitFriends(getFriends());
  const invites = getSyncInvites();
  const isStale = areFriendsStale();
  const isEmpty = [accepted, incoming, outgoing, invites].every(({ length }) => length === 0);
  return html`
    ${addRow()}
    <div class="friends-lists ${isStale ? 'friends-stale' : ''}">
      ${isStale ? html`<p class="friends-note">${staleNote()}</p>` : nothing}
      ${section(translateText('Team Sync invites'), invites, inviteRow)}
      ${section(translateText('Requests'), incoming, requestRow)}
      ${section(`${translateText('Friends')} (${accepted.length})`, sortFriends(accepted), acceptedRow)}
      ${section(translateText('Pending'), outgoing, sentRow)}
      ${
        isEmpty
          ? html`<p class="ui-empty">
            ${translateText('No friends yet.')}<br />${translateText('Add someone by email above.')}
          </p>`
          : nothing
      }
    </div>
  `;
}

function addRow() {
  const sendOnEnter = (event: KeyboardEvent): void => {
    if (event.key === 'Enter' && !event.isComposing) void addFriendByEmail();
  };
  return html`
    <div class="friends-add">
      <input
        id="friendEmail"
        class="ui-field"
        type="email"
        placeholder=${translateText('Add by email…')}
        aria-label=${translateText("Friend's email address")}
        autocomplete="off"
        enterkeyhint="send"
        @keydown=${sendOnEnter}
      />
      ${button('add', translateText('Add'), addFriendByEmail, 'primary')}
    </div>
    <p class="friends-note" role="status">${state.note}</p>
  `;
}

function staleNote(): string {
  const minutes = Math.max(1, Math.round((friendsCacheAge() ?? 0) / 60_000));
  return translateText('Offline — last updated {mins} min ago', { mins: minutes });
}

const section = <Entry extends { id: string }>(
  title: string,
  entries: Entry[],
  row: (entry: Entry) => TemplateResult,
) =>
  entries.length > 0
    ? html`
      <h3 class="ui-section-title">${title}</h3>
      <ul class="ui-group friends-rows" role="list">${repeat(entries, ({ id }) => id, row)}</ul>
    `
    : nothing;

/** `press` tells it apart from the others. */
const button = (press: string, label: string, run: () => unknown, look = '') => html`
  <button type="button" class="ui-btn ${look}" aria-busy=${state.awaited.has(press)} @click=${run}>${label}</button>
`;

type Row = { id: string; online: boolean; name: string; details: string[]; buttons: TemplateResult };

const row = ({ id, online, name, details, buttons }: Row) => html`
  <li class="friends-row" data-id=${id}>
    <span class="friends-dot ${online && !areFriendsStale() ? 'friends-online' : ''}"></span>
    <span class="ui-row-text">
      <span class="ui-row-label">${name}</span>
      <span class="ui-row-sub">${joinDetails(details)}</span>
    </span>
    <span class="friends-buttons">${buttons}</span>
  </li>
`;

const friendRow = (friend: FriendRecord, buttons: TemplateResult, detail = '') => {
  const { id, online, callsign, emailMasked } = friend;
  const name = callsign || emailMasked || unknownName();
  return row({ id, online, name, details: [detail, callsign && emailMasked], buttons });
};

const inviteRow = ({ id, fromCallsign }: SyncInvite) =>
  row({
    id,
    online: true,
    name: fromCallsign || translateText('A teammate'),
    details: [translateText('Invited you to a session')],
    buttons: button(`join ${id}`, translateText('Join'), () => joinByInvite(id), 'primary'),
  });

const requestRow = (friend: FriendRecord) => {
  const { id } = friend;
  return friendRow(
    friend,
    html`
      ${button(`accept ${id}`, translateText('Accept'), () => acceptFriendRequest(id), 'primary')}
      ${button(`decline ${id}`, translateText('Decline'), () => declineFriendRequest(id))}
    `,
  );
};

/** Nobody is shown as online by a list that is old. */
function seenText(friend: FriendRecord): string {
  const text = friendLastSeenText(friend);
  return text === 'Online' && areFriendsStale() ? '' : text;
}

const acceptedRow = (friend: FriendRecord) => {
  const { id } = friend;
  const remove = translateText('Remove friend');
  return friendRow(
    friend,
    html`
      ${button(`invite ${id}`, translateText('Invite'), () => inviteFriend(id))}
      <button type="button" class="ui-icon-btn" aria-label=${remove} title=${remove} @click=${() => removeFriendConfirm(id)}>
        ${icon('close')}
      </button>
    `,
    isInvited(id) ? translateText('Invite sent') : seenText(friend),
  );
};

const sentRow = (friend: FriendRecord) =>
  friendRow(
    friend,
    button(`decline ${friend.id}`, translateText('Cancel'), () => declineFriendRequest(friend.id)),
    translateText('Sent'),
  );
