/** Something to show at once: outdoors without a network, the first live position can take minutes. */
import { host } from '../../core/host';
import { wait } from '../../core/timing';
import { ensureDisclosureSeen } from '../../ui/permissions/onboarding';
import { externalSource } from './external-source';
import { isValidPosition, type OnFix, type PositionFix } from './fixes';
import { ipPositionOnce } from './ip-position';

const oldest = 600_000;

/**
 * Hands over what the device remembers and, on a computer, the estimate from its internet address. Resolves when one of
 * them has answered or the time is up; others can still follow.
 */
export async function seedFirstFix(onFix: OnFix, patience = 1500): Promise<void> {
  if (externalSource().isActive()) return; // its positions come at once
  await ensureDisclosureSeen();
  const seeds = [readRememberedFix()];
  if (host().kind === 'desktop') seeds.push(ipPositionOnce());
  const answers = seeds.map((seed) =>
    seed.then(
      (fix) => {
        if (isValidPosition(fix)) onFix(fix);
      },
      () => {}, // nothing is remembered
    ),
  );
  await Promise.race([...answers, wait(patience)]);
}

async function readRememberedFix(): Promise<PositionFix | null> {
  const { location, geolocation } = host();
  const quickly = { enableHighAccuracy: false, maximumAge: oldest, timeout: 10_000 };
  if (location) return location.getLastKnown({ maximumAge: oldest });
  if (geolocation) return geolocation.getCurrentPosition(quickly);
  return navigator.geolocation ? readBrowserPosition(quickly) : null;
}

export const readBrowserPosition = (options: PositionOptions): Promise<PositionFix> =>
  new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(resolve, reject, options);
  });
