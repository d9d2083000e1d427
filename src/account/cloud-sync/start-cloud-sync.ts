/** Keeps the map items the same on all devices of a signed-in user. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { oneTabAtATime } from '../../core/one-tab';
import { settings } from '../../core/settings/settings';
import { mirrorKey, readSettingsMirror } from '../../core/settings/settings-storage';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';
import { deviceUser } from '../../objects/store/device-user';
import { itemFeed } from '../../objects/store/item-feed';
import { accountWarning, untilPulled } from '../../objects/store/item-hooks';
import { readOtherPages } from '../../objects/store/persistence';
import { notificationCenter } from '../../ui/notifications';
import { pageAction } from '../../ui/page-actions';
import { showToast } from '../../ui/toasts';
import { accountListeners, currentUser, sessionToken } from '../session/account-state';
import { renewSession } from '../session/session';
import { localItems } from './local-items';
import { CloudSyncClient } from './sync-client';
import { pullTurn, SyncCycle } from './sync-cycle';
import { createSyncRequests, type SyncSession } from './sync-request';

const openAccountCard = pageAction('openAccountCard');

const stateKey = 'quarl_account_items_v1';
const stateStorage = { read: () => readLocalText(stateKey), write: (text: string) => writeLocalText(stateKey, text) };

const state = moduleState(() => ({
  client: undefined as CloudSyncClient | undefined,
  hasToldFull: false,
}));

/** Undefined until it has started, and in a deployment without an account service. */
export const cloudSyncClient = (): CloudSyncClient | undefined => state.client;

function currentSession(): SyncSession | null {
  const [user, token] = [currentUser(), sessionToken()];
  return user && token ? { user, token } : null;
}

async function renew(refused: string): Promise<void> {
  if (await renewSession(refused)) state.client?.nudge();
}

function tellFull(): void {
  if (state.hasToldFull) return;
  state.hasToldFull = true;
  const message = translateText('Some map items are not in your account: it is full');
  showToast(message, { type: 'warn', duration: 9000 });
  notificationCenter.add(message);
}

function tellSignedOut(): void {
  const message = translateText('Signed out on this device. Sign in again to keep your map in sync.');
  showToast(message, { type: 'warn', duration: 9000 });
  notificationCenter.add(
    translateText('Signed out on this device'),
    translateText('Sign in again to keep your markers in sync with your account'),
    openAccountCard,
  );
}

/** Who keeps the items on this device in one tab means all tabs. */
function followOtherTabs({ key }: StorageEvent): void {
  if (key !== mirrorKey) return;
  if (readSettingsMirror()?.accountSync === false) state.client?.stop();
  else state.client?.start();
}

/** Once, after the map items have been read. */
export function startCloudSync(): void {
  if (state.client) return;
  const requests = createSyncRequests(currentSession, renew);
  const cycle = new SyncCycle(localItems, stateStorage, requests.syncRequest, currentUser);
  const client = new CloudSyncClient(cycle, requests, tellFull);
  state.client = client;
  itemFeed.add((change) => {
    if (cycle.noteChange(change)) client.nudge();
  });
  accountListeners.add(() => client.nudge());
  window.addEventListener('quarl:session-expired', tellSignedOut);
  window.addEventListener('storage', followOtherTabs);
  if (settings.accountSync !== false) client.start();
}

accountWarning.connect(() =>
  state.client?.running && deviceUser() ? translateText('This also changes the map on your other devices.') : '',
);
untilPulled.connect(() => oneTabAtATime(pullTurn, () => readOtherPages()));
