/** Tells the maker of the app about a bad plugin. */
import { sessionToken } from '../../account/session/account-state';
import { accountApiBase } from '../../account/session/service-address';
import { fetchData } from '../../core/fetch-data';
import { translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { showChooser } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { reportPlugin, reportReasons } from '../package/catalogue';
import { runForUser } from './run-for-user';

export async function reportPluginToMaker(id: string, name: string): Promise<void> {
  const reason = await showChooser({
    title: `${translateText('Report')} ${name}`,
    options: [...reportReasons].map(([value, label]) => ({ label: translateText(label), value })),
  });
  if (!reason) return;
  await runForUser(async () => {
    // The session may be another service's than the one that takes reports.
    const token = accountApiBase() === services.account ? sessionToken() : null;
    await reportPlugin(fetchData, id, reason, '', token);
    showToast(translateText('Thank you. The report was sent.'), 4000);
  });
}
