/** Hands all open links what the team should have: each change of an item, and the user's position every 4 s. */
import { moduleState } from '../../core/module-state';
import { gps, positionListeners, shownFixAgeMs } from '../../location/position/gps-state';
import { itemFeed, type MergeSource } from '../../objects/store/item-feed';
import { linkOpenings, type OwnPosition, openTeamLinks } from '../links/link-list';
import { teamEvents } from '../links/team-events';
import { freezeSilentPeers } from './peers';
import { beginRunning, noteRunning } from './standstill';
import { tellInTurn } from './tell-in-turn';

const tickTime = 4000;
/** What comes from there, not every member hears. */
const ownSources: readonly MergeSource[] = ['tak', 'mesh', 'account'];

const state = moduleState(() => ({ timer: undefined as ReturnType<typeof setInterval> | undefined, tickedAt: 0 }));

/** Once, when the app has started. */
export function startSendingToTeam(): void {
  itemFeed.add(({ changed, removed, from, isOwn }) => {
    if (isOwn) return;
    if (typeof from === 'object' && ownSources.includes(from.link)) tellInTurn(changed);
    if (from !== 'here') return;
    for (const link of openTeamLinks()) {
      for (const { id } of changed) link.sendItem?.(id);
      for (const { id } of removed) link.sendDeletion?.(id);
    }
  });
  positionListeners.add((_fix, isFirst) => isFirst && tick());
  linkOpenings.add((link) => {
    const position = ownPosition();
    if (position) link.sendPosition?.(position);
  });
  teamEvents.status.add(runWhileNeeded);
  // The timers of a hidden page run once a minute, and what the others say comes at any time.
  teamEvents.peers.add(() => {
    if (state.timer !== undefined && Date.now() - state.tickedAt > 1.5 * tickTime) tick();
  });
  runWhileNeeded();
}

function runWhileNeeded(): void {
  const isNeeded = openTeamLinks().length > 0;
  if (isNeeded === (state.timer !== undefined)) return;
  clearInterval(state.timer);
  state.timer = isNeeded ? setInterval(tick, tickTime) : undefined;
  state.tickedAt = Date.now();
  beginRunning();
}

function tick(): void {
  state.tickedAt = Date.now();
  if (state.timer !== undefined) noteRunning();
  freezeSilentPeers();
  const position = ownPosition();
  for (const link of openTeamLinks()) {
    if (position) link.sendPosition?.(position);
    else link.sendSign?.();
  }
}

/** Null while GPS is off. An estimate from the internet address is for the user's eyes only. */
export function ownPosition(): OwnPosition | null {
  if (!gps.ownPosition) return null;
  return {
    ...gps.ownPosition.getLatLng(),
    ts: Date.now() - (shownFixAgeMs() ?? 0),
    ...(gps.heading !== null && { heading: gps.heading }),
  };
}
