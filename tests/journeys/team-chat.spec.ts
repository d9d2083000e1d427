import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type Browser, expect, type Page, test } from '@playwright/test';
import { localhostOnly, testBrowserPath } from '../../scripts/chromium.mjs';

const geolocation = { latitude: 46.5, longitude: 8 };

/** The relay as teams run it. Resolves to its address. */
async function startRelay() {
  const relay = spawn(process.execPath, ['tools/relay.mjs', '0']);
  const [output] = await once(relay.stdout, 'data');
  return { address: `localhost:${String(output).match(/port (\d+)/)?.[1]}`, stop: () => relay.kill() };
}

async function joinTeam(browser: Browser, name: string, address: string): Promise<Page> {
  const page = await browser.newPage({ permissions: ['microphone', 'geolocation'], geolocation });
  await page.addInitScript(() => localStorage.setItem('quarlith_perm_state_v2', '{"disclosureSeen":true}'));
  await page.goto('/');
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Team Sync' }).click();
  const panel = page.getByRole('dialog', { name: 'Team Sync' });
  await panel.getByLabel('Name').fill(name);
  await panel.getByRole('button', { name: 'More connection options' }).click();
  await panel.getByRole('button', { name: 'Local network' }).click();
  await panel.getByRole('textbox', { name: 'Bridge address' }).fill(address);
  await panel.getByLabel('Session Code').fill('CHATCHAT22');
  await panel.getByRole('button', { name: 'Start or join session' }).click();
  await expect(panel.getByRole('button', { name: 'Leave Session' })).toBeVisible();
  return page;
}

test('a team writes and speaks to each other, and texts are still there after a reload', async ({ playwright }) => {
  test.slow(); // two maps without a graphics card
  const relay = await startRelay();
  const browser = await playwright.chromium.launch({
    executablePath: testBrowserPath(),
    args: [localhostOnly, '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  });
  const ana = await joinTeam(browser, 'Ana', relay.address);
  const bert = await joinTeam(browser, 'Bert', relay.address);
  await ana.getByRole('button', { name: 'Team Chat' }).click();
  const anasChat = ana.getByRole('dialog', { name: 'Team Chat' });
  await expect(anasChat).toContainText('1 connected');
  await anasChat.getByLabel('Chat message').fill('Area B is yours');
  await ana.keyboard.press('Enter');
  await expect(bert.locator('#syncChatUnreadBadge')).toHaveText('1');
  await bert.getByRole('button', { name: 'Team Chat' }).click();

  const bertsChat = bert.getByRole('dialog', { name: 'Team Chat' });
  await expect(bertsChat).toContainText('Area B is yours');
  await bertsChat.getByRole('button', { name: 'Voice message' }).click();
  await expect(bertsChat.getByRole('timer')).toHaveText('0:02');
  await bertsChat.getByRole('button', { name: 'Send' }).click();
  const note = anasChat.getByRole('button', { name: 'Play voice message' });
  await note.click();
  await expect(note).toHaveAttribute('aria-pressed', 'true');
  await expect(note).toHaveAttribute('aria-pressed', 'false'); // it has ended by itself

  relay.stop();
  await anasChat.getByLabel('Chat message').fill('Still there?');
  await expect(async () => {
    await anasChat.getByLabel('Chat message').press('Enter');
    await expect(ana.getByRole('alert')).toContainText('stays in the field', { timeout: 1000 });
  }).toPass();
  await expect(anasChat.getByLabel('Chat message')).toHaveValue('Still there?');
  await ana.reload();
  await ana.locator('#btnMenu').click();
  await ana.locator('#drawer').getByRole('button', { name: 'Team Chat' }).click();
  await expect(anasChat.locator('.chat-msg.own')).toContainText('Area B is yours');
  await browser.close();
});
