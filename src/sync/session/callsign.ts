/** The name for users who have chosen none. */
import { writeLastingText } from '../../core/storage/lasting-text';
import { readLocalText } from '../../core/storage/local-text';
import { suggestCallsign } from './session-code';

const callsignKey = 'quarlith_callsign';

/** One is made for each device, and stays the same. */
export function deviceCallsign(): string {
  const known = readLocalText(callsignKey);
  if (known) return known;
  const callsign = suggestCallsign();
  writeLastingText(callsignKey, callsign);
  return callsign;
}
