/** Signing in, and the account card. The app leaves this feature out where there is no account service. */
import { setAccountCallsign } from '../../sync/session/callsign';
import { accountListeners, getAccountState } from '../session/account-state';
import { signOutAccount } from '../session/session';
import { openAccountCard } from './account-card';
import { initAccount } from './account-start';
import { linkProvider, signInWithProvider, takePendingAuthError } from './provider-accounts';
import { listProviders } from './provider-sign-in';
import { showAuthGate } from './sign-in-gate';

export { openAccountCard, openAccountCard as __dskOpenAccount, showAuthGate };

/**
 * The listener is added before initAccount runs, so it also hears changes made while the stored
 * session is being restored.
 */
export function start(): void {
  accountListeners.add((change) => {
    // Runs on every change, so the callsign handed to sync follows sign-ins as well as sign-outs.
    setAccountCallsign(getAccountState().callsign);
    if (change === 'signed-out') void showAuthGate();
  });
  Object.assign(globalThis, {
    QuarlAccount: {
      openAccount: openAccountCard,
      getState: getAccountState,
      logout: signOutAccount,
      signInWithProvider,
      linkProvider,
      providerOptions: listProviders,
      takePendingAuthError,
    },
    QuarlGate: { show: showAuthGate },
  });
  // Not awaited: initAccount keeps its promise, and later callers get the same one.
  void initAccount();
}
