/*
 * Brings two users together through an account service and a signalling server that all their
 * pages share. Each user has a browser context of their own, so whatever one sees of the other has
 * passed through these two. The steps build on each other: a friendship comes first, then a
 * session, then the invite to it.
 */
import { type Browser, expect, type Page, test } from '@playwright/test';
import { type AccountService, createAccountService } from '../../src/testing/account-service';
import { serveAccount } from './account-service';
import { startSignalling } from './signalling';
import { openApp } from './steps';

const password = 'a long password';
const signalling = startSignalling();

/** Signed in, with the team's panel open. */
async function openTeam(browser: Browser, service: AccountService, callsign: string): Promise<Page> {
  // The callsign in small letters makes the address, so the one that Ana types for her friend must
  // follow the same rule.
  const email = `${callsign.toLowerCase()}@example.org`;
  service.signIn(email, { password, callsign });
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    geolocation: { latitude: 39.8, longitude: -98.5 },
    permissions: ['geolocation'],
  });
  // Both are set up before the page opens, so that its first requests already meet them.
  await signalling.serve(context);
  await serveAccount(context, service.answer);
  const page = await context.newPage();
  await openApp(page);
  // The class is part of the locator, so the gate counts as hidden once it loses that class, even
  // if the element stays.
  const gate = page.locator('#authgate.open');
  await gate.getByLabel('Email').fill(email);
  await gate.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await expect(gate).toBeHidden();
  await page.evaluate('openTeamPanel()');
  return page;
}

/**
 * Matches part of the text, so no callsign in a test may be contained in another's row.
 */
const rowOf = (page: Page, friend: string) =>
  page.locator('#teamFriendsTab').getByRole('listitem').filter({ hasText: friend });

test('one asks, the other accepts, both see each other online, and meet in a session by an invite', async ({
  browser,
}) => {
  const service = createAccountService();
  const ana = await openTeam(browser, service, 'Ana');
  const ben = await openTeam(browser, service, 'Ben');
  await ana.getByLabel("Friend's email address").fill('ben@example.org');
  await ana.keyboard.press('Enter');
  await expect(ana.getByText('Request sent')).toBeVisible();
  // Waits for the request to reach Ben's open panel, without a reload.
  await rowOf(ben, 'Ana').getByRole('button', { name: 'Accept' }).click();
  await expect(rowOf(ana, 'Ben')).toContainText('Online');
  await expect(rowOf(ben, 'Ana')).toContainText('Online');

  await ana.evaluate('openTeamSyncPanel()');
  await ana.locator('#syncCode').fill('RIDGE');
  // RIDGE has 5 symbols, so the warning is due, but it doesn't stop the session.
  await expect(ana.getByText('Strangers can guess a code of fewer than 10 symbols')).toBeVisible();
  await ana.getByRole('button', { name: 'Start or join session' }).click();
  await ana.getByRole('button', { name: 'Continue' }).click();
  await expect(ana.locator('#syncActiveCode')).toHaveText('RIDGE');
  await ana.evaluate('openTeamPanel()');
  // Comes after the code is active, since the invite leads to that session.
  await rowOf(ana, 'Ben').getByRole('button', { name: 'Invite' }).click();
  await expect(rowOf(ana, 'Ben')).toContainText('Invite sent');

  await ben.locator('#teamFriendsTab').getByRole('button', { name: 'Join' }).click();
  await ben.getByRole('button', { name: 'Continue' }).click();
  await expect(ben.locator('#teamPanel')).toBeHidden();
  await ben.evaluate('openTeamSyncPanel()');
  // Ben never typed the code, so it must have come with the invite.
  await expect(ben.locator('#syncActiveCode')).toHaveText('RIDGE');
  await ben.evaluate('openTeamPanel()');
  // Once it has been used, the invite is no longer offered.
  await expect(ben.getByText('Invited you to a session')).toBeHidden();
});
