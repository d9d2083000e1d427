/** The panel of the team: joining a session, its code, and who is there. */
import { translatePlural, translateText } from '../../core/i18n/translation';
import { oncePerFrame } from '../../core/timing';
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { ownPosition } from '../links/send-to-team';
import { getSyncStatus, type SyncTransport, type TeamSyncStatus } from '../session/team-session';
import { teamEvents } from '../team-events';
import { fillJoinForm } from './join-form';
import { renderLinkSections, showRadioSection } from './link-sections';
import { renderPeerList } from './peer-list';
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

const transportNames = (): Record<SyncTransport, string> => ({
  p2p: translateText('P2P Internet'),
  lan: translateText('LAN Hub'),
});

function renderPanel(): void {
  const status = getSyncStatus();
  renderStatus(status);
  for (const id of ['syncSetup', 'syncJoinBar']) element(id).hidden = status.connected;
  for (const id of ['syncActive', 'syncActiveBar']) element(id).hidden = !status.connected;
  element('syncGpsNotice').hidden = ownPosition() !== null;
  element('syncActiveCode').textContent = status.code;
  element('syncTransportName').textContent = transportNames()[status.transport];
  if (status.connected) renderPeerList();
  renderLinkSections();
}

function renderStatus({ connected, code, transport, peers, linkStatus }: TeamSyncStatus): void {
  const isWaiting = connected && linkStatus !== 'open';
  element('syncDot').className = `sync-dot ${isWaiting ? 'wait' : connected ? 'on' : 'off'}`;
  const name = transportNames()[transport];
  element('syncStatusText').textContent = !connected
    ? translateText('Not connected')
    : isWaiting
      ? translateText('{transport} · reconnecting…', { transport: name })
      : `${name} · ${translatePlural('{n} peer', '{n} peers', peers)}`;
  const badge = element('syncCodeBadge');
  badge.hidden = !connected;
  badge.textContent = code;
}

const renderSoon = oncePerFrame(() => {
  if (isPanelOpen(panelId)) renderPanel();
});

export function followTeam(): void {
  teamEvents.status.add(renderSoon);
  teamEvents.peers.add(renderSoon);
  teamEvents.radio.add(renderSoon);
}
