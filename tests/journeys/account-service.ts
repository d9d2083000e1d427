/** Gives devices an account service. The requests of a service worker would pass it by. */
import type { BrowserContext } from '@playwright/test';
import { type AccountService, accountAddress } from '../../src/testing/account-service';

/** `answer` may throw: the device then gets no answer, as without a signal. */
export async function serveAccount(context: BrowserContext, answer: AccountService['answer']): Promise<void> {
  await context.addInitScript((address) => localStorage.setItem('quarl_api_base', address), accountAddress);
  await context.route(`${accountAddress}/**`, async (route) => {
    const request = route.request();
    const init = { method: request.method(), headers: request.headers(), body: request.postData() };
    try {
      const response = await answer(new Request(request.url(), init));
      const body = await response.text();
      await route.fulfill({ status: response.status, contentType: 'application/json', body });
    } catch {
      await route.abort().catch(() => {}); // the page has gone
    }
  });
}

/** The app as built for a deployment that has an account service. */
export const buildWithAccounts = (context: BrowserContext): Promise<unknown> =>
  context.route('**/assets/index-*.js', async (route) => {
    const response = await route.fetch();
    const code = (await response.text()).replace('account:``,website', `account:"${accountAddress}",website`);
    await route.fulfill({ response, body: code });
  });
