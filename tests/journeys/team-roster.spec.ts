/*
 * Takes the team roster through a day without a network, then carries its CSV file to a second
 * device. One page adds two members, gives one a role, reloads and filters. Its download is then
 * imported by a page from browser.newPage(), which has a context and storage of its own, so the
 * members there can only have come from the file.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from '@playwright/test';
import { openApp } from './steps';

test.use({ serviceWorkers: 'allow' });

test('the roster needs no network: members are added, changed, exported, and read again on another device', async ({
  page,
  context,
  browser,
}) => {
  await openApp(page);
  // The worker must be ready before the network goes, since the later reload has nothing else to
  // be served from.
  await page.evaluate('navigator.serviceWorker.ready.then(() => true)');
  await context.setOffline(true);
  const panel = page.locator('#teamPanel');
  const openTeam = async () => {
    await page.locator('#btnMenu').click();
    await page.getByRole('button', { name: 'Team Members' }).click();
  };
  await openTeam();
  for (const name of ['Anna', 'Ben']) {
    await panel.getByRole('button', { name: 'Add member' }).click();
    await panel.getByLabel('Member full name').fill(name);
    await panel.getByLabel('Blood type').selectOption('AB-');
    await page.keyboard.press('Enter');
  }
  await panel.getByText('Ben').click();
  await panel.getByLabel('Team role').selectOption('Medic');
  await panel.getByRole('button', { name: 'Save' }).click();
  await page.reload();
  await openTeam();
  await panel.getByLabel('Filter members').fill('medic');
  // One pattern allows one list item, so this also fails if the filter leaves Anna in.
  await expect(panel.getByRole('listitem')).toHaveText(/Ben\s+Medic · Blood: AB-/);

  const [download] = await Promise.all([page.waitForEvent('download'), panel.getByText('CSV').click()]);
  expect(download.suggestedFilename()).toBe('team-members.csv');
  const other = await browser.newPage();
  await openApp(other);
  await other.evaluate('openTeamPanel()');
  const [chooser] = await Promise.all([
    other.waitForEvent('filechooser'),
    other.locator('#teamRosterTab').getByText('Import').click(),
  ]);
  // The bytes are those of the download, but the name is in capitals, so the import must accept
  // that ending too.
  await chooser.setFiles({ name: 'TEAM.CSV', mimeType: 'text/csv', buffer: await readFile(await download.path()) });
  await expect(other.locator('#teamPanel').getByRole('listitem')).toHaveText([/Anna\s+Blood: AB-/, /Ben\s+Medic/]);
});
