/** What users tell the makers of the app, in deployments with and without an account service. */
import { expect, test } from '@playwright/test';
import { createAccountService } from '../../src/testing/account-service';
import { buildWithAccounts, serveAccount } from './account-service';
import { openApp } from './steps';

// The message is written in a page that closes before anything can be sent, so it has to wait in
// storage that later pages of the context share.
test('feedback written without a signal arrives after the next start, once', async ({ page, context }) => {
  const service = createAccountService();
  await buildWithAccounts(context);
  // Read at every request: until it turns true, the service refuses each one, also while the
  // browser is still online.
  let isReached = false;
  await serveAccount(context, async (request) => {
    if (!isReached) throw new Error('no signal');
    return service.answer(request);
  });
  await openApp(page);
  await page.getByRole('button', { name: 'Skip for now' }).click();
  await page.locator('#btnMenu').click();
  await page.getByRole('button', { name: 'Send feedback' }).click();
  // The form must be open before the network goes.
  await expect(page.locator('#fbMessage')).toBeFocused();
  await context.setOffline(true);
  await page.locator('#fbMessage').fill('The ford at mile 12 is gone');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(page.locator('#fbNote')).toContainText("It'll send by itself once you're back in service.");
  await page.close();

  await context.setOffline(false);
  // Set before the new pages open, so that their first attempt can succeed.
  isReached = true;
  const arrived = () => service.feedback.filter(({ message }) => message === 'The ford at mile 12 is gone').length;
  // Two pages start at once with the same waiting message, and only one of them may send it.
  const pages = [await context.newPage(), await context.newPage()];
  await Promise.all(pages.map(openApp));
  // The poll ends at the first 1 it sees and would miss a second copy that comes later, hence the
  // count at the end.
  await expect.poll(arrived).toBe(1);
  // The added 0 gives the call a plain result, so that the evaluation doesn't wait for a promise,
  // should one be returned.
  await pages[0].evaluate('sendFeedback()&&0');
  await expect(pages[0].locator('#fbNote')).toBeEmpty(); // nothing waits any more
  expect(arrived()).toBe(1);
});

test('without an account service, nothing of it shows, and nobody asks for it', async ({ page }) => {
  const asked: string[] = [];
  // The services for elevations, which the map asks when it has the time, have such addresses too.
  const isElevation = (url: string) => /^https:\/\/api\.(open-meteo|opentopodata|open-elevation)\./.test(url);
  // Listening starts before the app opens, so requests made during its start count too.
  page.on('request', (request) => {
    const url = request.url();
    // A path such as /v1/items or /health is noted, while /v10 is not, because the pattern wants a
    // word boundary.
    if (/\/(v1|health)\b/.test(url) && !isElevation(url)) asked.push(url);
  });
  await openApp(page);
  await page.locator('#btnMenu').click();
  const drawer = page.locator('#drawer');
  // A check for something hidden passes at once in a drawer that isn't drawn yet, so an entry that
  // must be there is awaited first.
  await expect(drawer.getByRole('button', { name: 'Help & FAQ' })).toBeVisible();
  for (const name of ['Account', 'Send feedback']) await expect(drawer.getByRole('button', { name })).toBeHidden();
  await expect(drawer.getByRole('link', { name: 'Website' })).toBeHidden();
  await drawer.getByRole('button', { name: 'Team Members' }).click();
  await expect(page.locator('#teamRosterTab')).toBeVisible();
  await expect(page.getByRole('tab', { name: 'Friends' })).toBeHidden();
  await page.locator('#teamPanel').getByRole('button', { name: 'Back' }).click();
  await page.locator('#btnMenu').click();
  await drawer.getByRole('button', { name: 'Settings' }).click();
  // Again a visible entry comes first, so that the missing Account category means something.
  await expect(page.getByRole('button', { name: /^Version/ })).toBeVisible();
  await expect(page.locator('#smCats').getByRole('button', { name: /^Account/ })).toBeHidden();
  await page.keyboard.press('Control+k');
  await page.keyboard.type('feedback');
  await expect(page.getByRole('option', { name: 'Send feedback' })).toHaveCount(0);
  // Comes last, so that it covers the start and every panel opened on the way.
  expect(asked).toEqual([]);
});
