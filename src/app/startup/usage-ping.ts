/** An anonymous sign of life to the account service, at most once in 20 hours. */
import { APP_VERSION } from '../../core/app-version';
import { host } from '../../core/host';
import { isOnline } from '../../core/network';
import { makeRandomId } from '../../core/random-id';
import { services } from '../../core/services';

const pause = 20 * 60 * 60 * 1000;

function getAnonymousId(): string {
  const stored = localStorage.getItem('quarl_anon_id');
  if (stored) return stored;
  const id = makeRandomId();
  localStorage.setItem('quarl_anon_id', id);
  return id;
}

export async function sendTelemetryPing(): Promise<void> {
  try {
    if (!services.account || !isOnline()) return;
    if (Date.now() - Number(localStorage.getItem('quarl_ping_at')) < pause) return;
    const platform = host().kind === 'android' ? 'android' : 'web';
    const body = JSON.stringify({ anonId: getAnonymousId(), version: APP_VERSION, platform });
    await fetch(`${services.account}/v1/telemetry/ping`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body,
      keepalive: true,
      signal: AbortSignal.timeout(15_000),
    }).catch(() => {}); // a failed ping counts as sent: no second try before the pause is over
    localStorage.setItem('quarl_ping_at', String(Date.now()));
  } catch {
    // Without local storage there is no id, and so no ping.
  }
}
