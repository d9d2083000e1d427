/** The name for users who have typed none. */
import { moduleState } from '../../core/module-state';
import { writeLastingText } from '../../core/storage/lasting-text';
import { readLocalText } from '../../core/storage/local-text';
import { teamSyncIdentity } from './identity';
import { suggestCallsign } from './session-code';
import { isTeamSyncConnected } from './team-session';

const callsignKey = 'quarlith_callsign';

const state = moduleState(() => ({ ofAccount: null as string | null }));

/** One is made for each device, and stays the same. */
function deviceCallsign(): string {
  const known = readLocalText(callsignKey);
  if (known) return known;
  const callsign = suggestCallsign();
  writeLastingText(callsignKey, callsign);
  return callsign;
}

export const defaultCallsign = (): string => state.ofAccount || deviceCallsign();

/** Null without an account. Who has typed a name or is in a session keeps theirs. */
export function setAccountCallsign(callsign: string | null): void {
  const hasDefault = teamSyncIdentity.name === defaultCallsign();
  state.ofAccount = callsign;
  if (hasDefault && !isTeamSyncConnected()) teamSyncIdentity.name = defaultCallsign();
}
