/** The panel of the people that the user works with: friends on the account service, and the roster on the device. */
import { moduleState } from '../../core/module-state';
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { accountListeners } from '../session/account-state';
import { accountApiBase } from '../session/service-address';
import { renderFriendsTab } from './friends-tab';
import { friendEvents, setFriendsPanelOpen } from './presence';
import { roster } from './roster';
import { leaveTeamForm } from './roster-form';
import { clearTeamFilter, renderTeamRoster } from './roster-tab';
import './team-panel.css';

const panelId = 'teamPanel';
/**
 * Outlives the closing of the panel, so opening it without an argument returns to the tab chosen
 * last.
 */
const state = moduleState(() => ({ tab: 'friends' }));

/**
 * The listener is added before the loading starts, so that the result finds it there. The tab is
 * drawn at once, without waiting for the roster.
 */
export function openTeamPanel(tab = state.tab): void {
  openPanel(panelId);
  clearTeamFilter();
  setFriendsPanelOpen(true);
  roster.onChange(renderTeamRoster);
  void roster.load();
  switchTeamTab(tab);
}

export function closeTeamPanel(): void {
  leaveTeamForm();
  setFriendsPanelOpen(false);
  closePanel(panelId);
}

/** Any name but "roster" is that of the friends. Without an account service, there are none. */
export function switchTeamTab(name: string): void {
  // `state.tab` keeps the choice, `shown` what is possible. With "friends" chosen and no account
  // service, the roster is shown but "friends" stays stored, and counts again once there is a
  // service.
  const hasFriends = accountApiBase() !== '';
  state.tab = name === 'roster' ? name : 'friends';
  const shown = hasFriends ? state.tab : 'roster';
  for (const button of document.querySelectorAll<HTMLElement>('.team-tab')) {
    const isShown = button.dataset.tab === shown;
    button.classList.toggle('active', isShown);
    button.ariaSelected = String(isShown);
  }
  const show = (id: string, isShown: boolean): void => {
    const part = document.getElementById(id);
    if (part) part.hidden = !isShown;
  };
  show('teamTabs', hasFriends);
  show('teamFriendsTab', shown === 'friends');
  show('teamRosterTab', shown === 'roster');
  // Only the visible tab is drawn. The other one may be out of date until a switch to it draws it
  // afresh.
  if (shown === 'friends') renderFriendsTab();
  else renderTeamRoster();
}

export function followFriends(): void {
  const render = (): void => {
    // These conditions together mean that the friends are on view. Changes at other times need no
    // drawing, as `switchTeamTab` draws the list when it is next shown.
    if (isPanelOpen(panelId) && state.tab === 'friends' && accountApiBase()) renderFriendsTab();
  };
  friendEvents.change.add(render);
  accountListeners.add(render);
}
