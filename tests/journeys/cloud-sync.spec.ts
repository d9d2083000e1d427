/*
 * Runs two devices of one user against an account service that lives in the test process. Each
 * device is a browser context with its own storage, so the service is the only way for items to
 * pass between them. The tests make changes through the item list and then wait for the list on
 * the other device. They cover changes made live, changes made without a signal, and pages that
 * close early.
 */
import { readFile } from 'node:fs/promises';
import { type Browser, expect, type Page, test } from '@playwright/test';
import { type AccountService, createAccountService } from '../../src/testing/account-service';
import { serveAccount } from './account-service';
import { addMarker, openApp, redTile, saveItem } from './steps';

const email = 'ann@example.org';
const password = 'a long password';

function createAccount(): AccountService {
  const service = createAccountService();
  // The service has met this email and password before a device types them into the form.
  service.signIn(email, { password });
  return service;
}

/** One of the user's devices, with a signal that can go. */
async function openDevice(browser: Browser, service: AccountService) {
  const context = await browser.newContext();
  // The flag is read at each request, so a test that sets it on the returned object cuts off a
  // device that is already running.
  const device = { page: await context.newPage(), hasSignal: true };
  await serveAccount(context, (request) => {
    if (!device.hasSignal) throw new Error('no signal');
    return service.answer(request);
  });
  await device.page.goto('/');
  const gate = device.page.locator('#authgate');
  await gate.getByLabel('Email').fill(email);
  await gate.getByLabel('Password', { exact: true }).fill(password);
  await device.page.keyboard.press('Enter');
  await expect(gate).toHaveCount(0);
  return device;
}

const openItems = (page: Page) => page.evaluate('openObjPanel()');
/**
 * Matches part of the text and ignores case: "Camp" also finds "New camp" and "Camp on the ridge".
 */
const listed = (page: Page, name: string) => page.locator('#objPanel').getByRole('listitem').filter({ hasText: name });

async function choose(page: Page, name: string, action: string): Promise<void> {
  await listed(page, name).getByRole('button', { name: 'More options' }).click();
  await page.getByRole('menuitem', { name: action }).click();
}

async function rename(page: Page, name: string, next: string): Promise<void> {
  await choose(page, name, 'Edit');
  await saveItem(page, next);
  // Opened again so that the next step can find its rows.
  await openItems(page);
}

test('what one device adds, changes and deletes is on the other', async ({ browser }) => {
  const service = createAccount();
  const { page: laptop } = await openDevice(browser, service);
  const { page: phone } = await openDevice(browser, service);
  await addMarker(laptop, 'Camp');
  for (const page of [laptop, phone]) await openItems(page);
  // The click inside waits for the row, so this also proves that the marker came over from the
  // laptop.
  await rename(phone, 'Camp', 'New camp');
  await choose(laptop, 'New camp', 'Delete');
  await expect(listed(phone, 'New camp')).toHaveCount(0);

  // A photo is on the phone alone, also when the laptop deletes its item and takes that back.
  const geometry = { type: 'Point', coordinates: [8, 46] };
  const photo = `data:image/png;base64,${redTile.toString('base64')}`;
  const boot = JSON.stringify({ type: 'Feature', properties: { type: 'marker', name: 'Boot', photo }, geometry });
  await phone.locator('#importFile').setInputFiles({ name: 'x.geojson', mimeType: '', buffer: Buffer.from(boot) });
  await choose(laptop, 'Boot', 'Delete');
  await expect(listed(phone, 'Boot')).toHaveCount(0);
  // The reload empties the page's memory, so the photo must come from the phone's storage once the
  // item returns.
  await phone.reload();
  await laptop.getByRole('button', { name: 'Undo' }).click();
  await openItems(phone);
  await expect(listed(phone, 'Boot')).toBeVisible();
  const download = phone.waitForEvent('download');
  await phone.locator('#objPanel').getByRole('button', { name: 'Export' }).click();
  // Looks for the full data URL, so an item that came back without its photo fails here.
  expect(await readFile(await (await download).path(), 'utf8')).toContain(photo);
});

test('after a day without a signal, the later edit of each item is on both devices', async ({ browser }) => {
  const service = createAccount();
  const laptop = await openDevice(browser, service);
  const phone = await openDevice(browser, service);
  for (const name of ['Camp', 'Spring', 'Hut']) await addMarker(laptop.page, name);
  for (const { page } of [laptop, phone]) await openItems(page);
  // The phone needs all three items before the signal goes, or it would have nothing to edit.
  for (const name of ['Camp', 'Spring', 'Hut']) await expect(listed(phone.page, name)).toBeVisible();

  for (const device of [laptop, phone]) device.hasSignal = false;
  // The order of these six steps decides the result. The phone names Camp last, the laptop names
  // Spring after the phone deleted it, and the laptop deletes Hut after the phone renamed it.
  await rename(laptop.page, 'Camp', 'Camp by the river');
  await rename(phone.page, 'Camp', 'Camp on the ridge');
  await choose(phone.page, 'Spring', 'Delete');
  await rename(laptop.page, 'Spring', 'Spring, dry');
  await rename(phone.page, 'Hut', 'Hut, locked');
  await choose(laptop.page, 'Hut', 'Delete');
  // The phone returns first, so the laptop's older name for Camp can reach the service after the
  // newer one and must still lose.
  for (const device of [phone, laptop]) {
    device.hasSignal = true;
    // The browser itself never went offline, so it wouldn't send this event.
    await device.page.evaluate('dispatchEvent(new Event("online"))');
  }
  for (const { page } of [laptop, phone]) {
    await expect(listed(page, 'Camp on the ridge')).toBeVisible();
    await expect(listed(page, 'Spring, dry')).toBeVisible();
    await expect(listed(page, 'Hut')).toHaveCount(0);
    // One match means that the losing name left no second copy behind.
    await expect(listed(page, 'Camp')).toHaveCount(1);
  }
});

test('a page that ends while it syncs loses nothing, and brings no old copy back', async ({ browser }) => {
  const service = createAccount();
  const { page: laptop } = await openDevice(browser, service);
  const { page } = await openDevice(browser, service);
  const context = page.context();
  await addMarker(laptop, 'Camp');
  await openItems(page);
  await expect(listed(page, 'Camp')).toBeVisible();
  // From here on, this device's storage holds the old name while the laptop changes it.
  await page.close();
  await openItems(laptop);
  await rename(laptop, 'Camp', 'New camp');
  const next = await context.newPage();
  await openApp(next);
  await openItems(next);
  await expect(listed(next, 'New camp')).toBeVisible();
  // Closed as soon as the new name shows, whatever syncing is still under way.
  await next.close();

  const last = await context.newPage();
  await openApp(last);
  await addMarker(last, 'Spring');
  await expect(listed(laptop, 'Spring')).toBeVisible();
  // The exact list fails on a leftover "Camp" as well as on a doubled or lost item.
  expect(service.itemsOf(email).map(({ data }) => data?.name)).toEqual(['New camp', 'Spring']);
});
