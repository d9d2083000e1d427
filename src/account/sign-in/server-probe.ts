import { isOnline } from '../../core/network';
import { requestAccount } from '../session/account-api';

const probeLimit = 5000; // milliseconds

/** The page that a network shows before it lets anyone through is no answer of the service. */
export async function probeAccountServer(): Promise<'reachable' | 'unreachable'> {
  if (!isOnline()) return 'unreachable';
  const answer = await requestAccount('/health', { limit: probeLimit }).catch(() => undefined);
  return answer?.status === 200 && answer.data?.ok === true ? 'reachable' : 'unreachable';
}

type Situation = { isSignedIn: boolean; isOnline: boolean; isProbed: boolean; isReachable: boolean };

/** Only a gate that is `optional` can be left without signing in. */
export function classifyGateMode(now: Situation): 'skip' | 'optional' | 'required' {
  if (now.isSignedIn) return 'skip';
  return !now.isOnline || (now.isProbed && !now.isReachable) ? 'optional' : 'required';
}
