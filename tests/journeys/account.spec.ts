import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { createAccountService } from '../../src/testing/account-service';
import { serveAccount } from './account-service';
import { addMarker, openApp, waitForMap } from './steps';

const email = 'ana@example.org';
const password = 'a long password';

/** A device whose signal can go. */
async function connect(context: BrowserContext, service = createAccountService()) {
  const device = { service, hasSignal: true };
  await serveAccount(context, (request) => {
    if (!device.hasSignal) throw new Error('no signal');
    return service.answer(request);
  });
  return device;
}

const gate = (page: Page) => page.locator('#authgate.open');

async function fillIn(page: Page): Promise<void> {
  await gate(page).getByLabel('Email').fill(email);
  await gate(page).getByLabel('Password', { exact: true }).fill(password);
}

/** All that the page's storage holds. */
const readStorage = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const texts = [JSON.stringify(localStorage), JSON.stringify(sessionStorage)];
    for (const { name } of await indexedDB.databases()) {
      const database = await new Promise<IDBDatabase>((resolve) => {
        const request = indexedDB.open(name as string);
        request.onsuccess = () => resolve(request.result);
      });
      for (const store of database.objectStoreNames) {
        const values = await new Promise((resolve) => {
          const request = database.transaction(store).objectStore(store).getAll();
          request.onsuccess = () => resolve(request.result);
        });
        texts.push(JSON.stringify(values));
      }
      database.close();
    }
    return texts.join();
  });

test('a new user creates an account, and is not asked again', async ({ page, context }) => {
  await connect(context);
  await page.goto('/');
  await expect(gate(page).getByRole('heading')).toHaveText('Sign in');
  await expect(gate(page).getByText('Skip for now')).toBeHidden();

  await page.getByRole('button', { name: 'Create one' }).click();
  await fillIn(page);
  await gate(page).getByLabel('Password', { exact: true }).fill('too short');
  await page.keyboard.press('Enter');
  await expect(gate(page).getByRole('alert')).toHaveText('Password must be at least 12 characters.');
  await gate(page).getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await expect(gate(page)).toBeHidden();

  await page.reload();
  await waitForMap(page);
  await expect.poll(() => page.evaluate('globalThis.QuarlAccount?.getState().loggedIn')).toBe(true);
  await addMarker(page, 'Camp');
  await expect(page.locator('#authgate')).toHaveCount(0);
});

test('without a signal the map works without an account, and its return disturbs nothing', async ({
  page,
  context,
}) => {
  const device = await connect(context);
  device.hasSignal = false;
  await page.goto('/');
  await gate(page).getByLabel('Email').fill('ana@');
  await gate(page).getByText('Skip for now').click();
  await addMarker(page, 'Camp');
  device.hasSignal = true;
  await context.setOffline(true);
  await context.setOffline(false);
  await addMarker(page, 'Spring');
  await expect(page.locator('#authgate')).toHaveCount(0);
});

test('a gate that the service answers again keeps what was typed, and takes no skip any more', async ({
  page,
  context,
}) => {
  const device = await connect(context);
  device.hasSignal = false;
  await page.goto('/');
  await expect(gate(page).getByText('Skip for now')).toBeVisible();
  await fillIn(page);
  await page.getByRole('button', { name: 'Show password' }).click();
  device.hasSignal = true;
  await page.evaluate('dispatchEvent(new Event("online"))');
  await expect(gate(page).getByText('Skip for now')).toBeHidden();
  await expect(gate(page).getByLabel('Email')).toHaveValue(email);
  await expect(gate(page).getByLabel('Password', { exact: true })).toHaveValue(password);
  await expect(page.getByRole('button', { name: 'Hide password' })).toBeVisible();
});

test('signing out takes one press, ends the session in all tabs, and leaves no token', async ({ page, context }) => {
  const { service } = await connect(context);
  service.signIn(email, { password });
  await page.goto('/');
  await fillIn(page);
  await page.keyboard.press('Enter');
  await expect(gate(page)).toBeHidden();
  const other = await context.newPage();
  await openApp(other);
  await expect.poll(() => other.evaluate('globalThis.QuarlAccount?.getState().loggedIn')).toBe(true);
  expect(await readStorage(page)).toContain('session-');

  await page.evaluate('void openAccountCard()');
  await page.locator('#accountCard').getByRole('button', { name: 'Sign out' }).click();
  await expect(gate(page)).toBeVisible();
  await expect(gate(other)).toBeVisible();
  expect(await readStorage(other)).not.toContain('session-');
  await expect.poll(() => service.requests.at(-1)?.path).not.toBe('/v1/account/me');

  await fillIn(other);
  await other.keyboard.press('Enter');
  await expect(gate(page)).toBeHidden();
});

test('a provider signs the user in, in its own window or with the whole page', async ({ page, context }) => {
  const { service } = await connect(context);
  service.providers.push({ id: 'google', label: 'Google' });
  await context.route('**/provider?flow=*', async (route) => {
    const back = service.signInAtProvider(route.request().url(), email);
    if (back) await route.fulfill({ status: 302, headers: { location: back } });
    else await route.fulfill({ contentType: 'text/html', body: 'You can close this page.' });
  });
  await page.goto('/');
  const popup = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  await popup;
  await expect(gate(page)).toBeHidden();
  await expect.poll(() => context.pages().length).toBe(1);

  await page.evaluate('void QuarlAccount.logout()');
  await page.evaluate('window.open = () => null');
  const exchange = page.waitForRequest('**/v1/auth/oauth/exchange');
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  await exchange;
  await expect.poll(() => page.evaluate('globalThis.QuarlAccount?.getState().email')).toBe(email);
  expect(page.url()).not.toContain('quarl_auth');
});

test("a stranger's link signs nobody in", async ({ page, context }) => {
  const { service } = await connect(context);
  await page.goto('/404.html');
  await page.evaluate("sessionStorage.setItem('quarl_auth_left', '1')"); // has left for a provider,
  await page.goto('/', { waitUntil: 'domcontentloaded' }); // and given up a moment ago
  await page.goto('/?quarl_auth=stranger');
  await expect(gate(page).getByRole('alert')).toHaveText('That sign-in attempt expired. Try again.');
  expect(page.url()).not.toContain('quarl_auth');
  expect(service.requests.map(({ path }) => path)).not.toContain('/v1/auth/oauth/exchange');
});

test('a deployment without an account service asks nothing and shows nothing of it', async ({ page }) => {
  await openApp(page);
  await page.locator('#btnMenu').click();
  const drawer = page.locator('#drawer');
  await expect(drawer.getByText('Settings')).toBeVisible();
  await expect(drawer.getByText('Account', { exact: true })).toBeHidden();
  await expect(page.locator('#authgate')).toHaveCount(0);
});
