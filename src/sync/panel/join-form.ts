/** Who the user is for the team, and the way into a session. */
import { errorText } from '../../core/error-text';
import { translateHtml, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { saveSettings } from '../../core/settings/settings-storage';
import { findTeamColor, teamColorHex, teamColors } from '../../core/settings/team-colors';
import { draw, html, translatedHtml } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import { OvertakenError } from '../links/link-list';
import { defaultCallsign } from '../session/callsign';
import { isNamed, teamSyncIdentity } from '../session/identity';
import { changeSavedSession, loadSavedSession } from '../session/saved-session';
import { codeLength, generateSessionCode, normalizeSessionCode } from '../session/session-code';
import { sharePosition } from '../session/share-position';
import { isTeamSyncConnected, joinTeamSession, type SyncTransport, setSyncTeam } from '../session/team-session';

/**
 * `transport` is the choice that a join uses; the tabs merely show it. `isFilled` lets the saved
 * session into the form once, and `isJoining` holds back a second join.
 */
const state = moduleState(() => ({ transport: 'p2p' as SyncTransport, isFilled: false, isJoining: false }));

const field = (id: string): HTMLInputElement => document.getElementById(id) as HTMLInputElement;
const textOf = (id: string): string => field(id).value.trim();

/** With what the user had last time, and then with what they have typed since. */
export function fillJoinForm(): void {
  renderTeamSelect();
  // Later calls get null here, so a form that is shown again keeps what was typed instead of going
  // back to the saved session.
  const saved = state.isFilled ? null : loadSavedSession();
  state.isFilled = true;
  if (saved) {
    const values = { syncName: saved.name, syncRole: saved.role, syncCode: saved.code, syncRelayUrl: saved.bridgeUrl };
    // Empty saved values are skipped, so such a field stays as it is.
    for (const [id, value] of Object.entries(values)) if (value) field(id).value = value;
    selectSyncTransport(saved.transport);
  }
  // Comes after the saved name is in place, since it fills a name that is still empty.
  fillDefaultCallsign();
  checkSyncCode();
}

export function fillDefaultCallsign(): void {
  // `textOf` trims, so a name of nothing but spaces is replaced too.
  if (!textOf('syncName')) field('syncName').value = defaultCallsign();
}

/** For links beside a session, which has an identity of its own. The app also comes back to a session with this one. */
export function takeFormIdentity(): void {
  fillDefaultCallsign();
  // The name field may have been filled by now, but the identity of the running session stays
  // untouched.
  if (isTeamSyncConnected()) return;
  const identity = { name: textOf('syncName'), role: textOf('syncRole') };
  // Changes the shared object in place, so modules that imported it see the new name and role
  // without being told.
  Object.assign(teamSyncIdentity, identity);
  if (isNamed(identity.name)) changeSavedSession(identity);
}

function renderTeamSelect(): void {
  // A stored team that isn't in the list is shown as Cyan; the setting itself isn't changed by
  // this.
  const own = findTeamColor(settings.takTeam)?.name ?? 'Cyan';
  const option = ({ name }: { name: string }) =>
    html`<option value=${name} ?selected=${name === own}>${translateText(name)}</option>`;
  draw('syncTeamSelect', html`${teamColors.map(option)}`);
  field('syncTeamDot').style.setProperty('--sync-color', teamColorHex(own));
}

export function selectSyncTeam(name: string): void {
  // An unknown name ends here, before the settings, the form or the session have changed.
  const team = findTeamColor(name);
  if (!team) return;
  settings.takTeam = team.name;
  // Nobody waits for the storage: the menu and the session take the new team at once.
  void saveSettings();
  renderTeamSelect();
  setSyncTeam(team.name, team.color);
}

export const selectQuickMode = (): void => selectSyncTransport('p2p');

export function selectSyncTransport(transport: SyncTransport): void {
  state.transport = transport;
  for (const tab of document.querySelectorAll<HTMLElement>('[data-transport]')) {
    // Written as "true" or "false" on every tab, so the one chosen before loses its mark in the
    // same pass.
    tab.ariaPressed = String(tab.dataset.transport === transport);
  }
  field('syncQuickInternet').ariaPressed = String(transport === 'p2p');
  field('syncRelayRow').hidden = transport !== 'lan';
  // The warning depends on the transport as well as on the code, so a switch has to work it out
  // again.
  checkSyncCode();
  // What follows is for the relay alone. Leaving 'lan' hides the address row but doesn't close the
  // further options.
  if (transport !== 'lan') return;
  showMoreOptions(true);
  // Gives markup as a plain string, for `translateHtml` to put into the sentence. The text isn't
  // escaped here, so pass fixed strings, not something a user typed.
  const code = (text: string): string => `<code translate="no">${text}</code>`;
  draw(
    'syncRelayHelp',
    html`
      <p>${translateText('Run a local WebSocket relay on any device on your WiFi network.')}</p>
      <p>${translatedHtml(translateHtml('Start with: {command}', {}, { command: code('npm run relay') }))}</p>
      <p>
        ${translatedHtml(
          translateHtml(
            'Then enter its address above, e.g. {address}',
            {},
            { address: code('ws://192.168.1.100:8080') },
          ),
        )}
      </p>
    `,
  );
}

function showMoreOptions(isShown: boolean): void {
  field('syncAdvanced').hidden = !isShown;
  field('syncAdvancedToggle').ariaExpanded = String(isShown);
}

/**
 * Reads the page instead of a flag, so it stays right after `selectSyncTransport` has opened the
 * options by itself.
 */
export const toggleSyncAdvanced = (): void => showMoreOptions(Boolean(field('syncAdvanced').hidden));

/** The public servers on which members meet tell everybody enough to try all short codes within seconds. */
export function checkSyncCode(): void {
  // Counts the symbols left after normalizing, not the typed ones. An empty field gives 0 and no
  // warning, and neither does a code of exactly `codeLength` symbols.
  const { length } = normalizeSessionCode(textOf('syncCode'));
  field('syncCodeNote').textContent =
    state.transport === 'p2p' && length > 0 && length < codeLength
      ? translateText('Strangers can guess a code of fewer than {n} symbols, and join.', { n: codeLength })
      : '';
}

export function randomSyncCode(): void {
  setSessionCode(generateSessionCode());
}

export function setSessionCode(code: string): void {
  field('syncCode').value = code;
  // Lets listeners of the field react as if the code had been typed, which a plain assignment
  // wouldn't do.
  field('syncCode').dispatchEvent(new Event('input', { bubbles: true }));
}

export async function joinSyncSession(): Promise<void> {
  const name = textOf('syncName');
  if (!name) {
    showToast(translateText('Enter your display name first'), { type: 'warn' });
    field('syncName').focus();
    return;
  }
  // `showConnecting` sets this flag below with no await in between, so a double press starts one
  // join.
  if (state.isJoining) return;
  // Puts name and role into the shared identity before the session opens.
  takeFormIdentity();
  const end = showConnecting();
  // Falls back to the first team of the list, so a join has a colour even if the stored team is
  // unknown.
  const team = findTeamColor(settings.takTeam) ?? teamColors[0];
  try {
    await joinTeamSession({
      code: textOf('syncCode'),
      name,
      role: textOf('syncRole'),
      color: team.color,
      team: team.name,
      transport: state.transport,
      bridgeUrl: textOf('syncRelayUrl'),
    });
    // Reached once the join has succeeded; a failed one shares nothing from here.
    sharePosition();
  } catch (error) {
    // Another attempt has taken the place of this one, so there is no failure to report. `finally`
    // still frees the button.
    if (error instanceof OvertakenError) return;
    showToast(translateText('Connect failed: {error}', { error: translateText(errorText(error)) }), { type: 'error' });
  } finally {
    end();
  }
}

/** Up to 10 s can pass until a relay has answered, or hasn't. */
function showConnecting(): () => void {
  const button = field('syncJoinBtn');
  const show = (isJoining: boolean, text: string): void => {
    // Flag and button change together, so the button can't look idle while a join is still
    // blocked.
    state.isJoining = isJoining;
    button.ariaBusy = String(isJoining);
    button.textContent = text;
  };
  show(true, translateText('Connecting…'));
  return () => show(false, translateText('Start or join session'));
}
