/** The panel of the team: joining a session, its code, and who is there. */
import { translatePlural, translateText } from '../../core/i18n/translation';
import { oncePerFrame } from '../../core/timing';
import { gpsOffListeners, positionListeners } from '../../location/position/gps-state';
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { getDrones } from '../links/link-hooks';
import { teamEvents } from '../links/team-events';
import { loadSavedSession } from '../session/saved-session';
import { ownPosition } from '../session/send-to-team';
import { getSyncStatus, isJoiningTeamSync, isTeamSyncConnected, type TeamSyncStatus } from '../session/team-session';
import { fillJoinForm } from './join-form';
import { renderLinkSections, showRadioSection } from './link-sections';
import { renderPeerList } from './peer-list';
import { localNetworkAdvice } from './session-code';
import './team-sync-panel.css';

const panelId = 'teamSyncPanel';

export function openTeamSyncPanel(): void {
  openPanel(panelId);
  fillJoinForm();
  renderPanel();
}

export function openMeshtasticRadio(): void {
  openTeamSyncPanel();
  showRadioSection();
}

export const closeTeamSyncPanel = (): void => closePanel(panelId);

const element = (id: string): HTMLElement => document.getElementById(id) as HTMLElement;

const transportNames = (): Record<TeamSyncStatus['transport'], string> => ({
  p2p: translateText('P2P Internet'),
  lan: translateText('LAN Hub'),
  mavlink: translateText('MAVLink Drone'),
});

function renderPanel(): void {
  const status = getSyncStatus();
  renderStatus(status);
  for (const id of ['syncSetup', 'syncJoinBar']) element(id).hidden = status.connected;
  for (const id of ['syncActive', 'syncActiveBar']) element(id).hidden = !isTeamSyncConnected();
  // The app comes back to it by itself, also after a long time without its relay.
  element('syncLeaveSaved').hidden = loadSavedSession() === null;
  element('syncGpsNotice').hidden = ownPosition() !== null;
  element('syncActiveCode').textContent = status.code;
  element('syncTransportName').textContent = transportNames()[status.transport];
  element('syncLocalAdvice').textContent = localNetworkAdvice();
  if (isTeamSyncConnected()) renderPeerList();
  renderLinkSections();
}

/** A drone on a cable is there without a session, too. */
function statusText({ connected, transport, peers }: TeamSyncStatus): string {
  if (isJoiningTeamSync()) return translateText('Connecting…');
  const drones = getDrones().length;
  if (!connected && drones === 0) return translateText('Not connected');
  return [
    transportNames()[connected ? transport : 'mavlink'],
    connected && transport !== 'mavlink' ? translatePlural('{n} peer', '{n} peers', peers) : '',
    drones > 0 ? translatePlural('{n} drone', '{n} drones', drones) : '',
  ]
    .filter(Boolean)
    .join(' · ');
}

function renderStatus(status: TeamSyncStatus): void {
  const { connected, code, transport, linkStatus } = status;
  const isLost = connected && linkStatus !== 'open';
  const isWaiting = isLost || isJoiningTeamSync();
  element('syncDot').className = `sync-dot ${isWaiting ? 'wait' : connected || getDrones().length > 0 ? 'on' : 'off'}`;
  element('syncStatusText').textContent = isLost
    ? translateText('{transport} · reconnecting…', { transport: transportNames()[transport] })
    : statusText(status);
  const badge = element('syncCodeBadge');
  badge.hidden = !code;
  badge.textContent = code;
}

const renderSoon = oncePerFrame(() => {
  if (isPanelOpen(panelId)) renderPanel();
});

export function followTeam(): void {
  teamEvents.status.add(renderSoon);
  teamEvents.peers.add(renderSoon);
  teamEvents.radio.add(renderSoon);
  positionListeners.add((_fix, isFirst) => isFirst && renderSoon());
  gpsOffListeners.add(renderSoon);
}
