/** An anonymous sign of life to the account service, at most once in 20 hours. */
import { APP_VERSION } from '../../core/app-version';
import { host } from '../../core/host';
import { isOnline } from '../../core/network';
import { makeRandomId } from '../../core/random-id';
import { services } from '../../core/services';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';

const pause = 20 * 60 * 60 * 1000;

export async function sendTelemetryPing(): Promise<void> {
  if (!services.account || !isOnline()) return;
  if (Date.now() - Number(readLocalText('quarl_ping_at')) < pause) return;
  const anonId = readLocalText('quarl_anon_id') || makeRandomId();
  if (!writeLocalText('quarl_anon_id', anonId)) return; // it would count as another device each time
  const platform = host().kind === 'android' ? 'android' : 'web';
  await fetch(`${services.account}/v1/telemetry/ping`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ anonId, version: APP_VERSION, platform }),
    keepalive: true,
    signal: AbortSignal.timeout(15_000),
  }).catch(() => {}); // a failed ping counts as sent: no second try before the pause is over
  writeLocalText('quarl_ping_at', String(Date.now()));
}
