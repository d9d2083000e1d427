/*
 * Follows a plugin through its life: import, consent, use, failure, deletion and reload while
 * editing. The phone journeys go through the menu and touch, the desktop ones through toolbar,
 * keyboard and a watched folder. An imported plugin that asks for something runs only once it is
 * allowed, so most journeys import, allow and then use its tool, whose pane holds the fields and
 * results.
 */
import { expect, type Page, test } from '@playwright/test';
import { allowPlugin, importPlugin, pluginCard, pluginFiles } from './plugin-steps';
import { openApp, waitForMap } from './steps';

/**
 * Needs the app to be open, with its menu button in sight.
 */
async function openPlugins(page: Page): Promise<void> {
  await page.locator('#btnMenu').click();
  await page.locator('#drawerPluginsEntry').click();
}

test.describe('on a phone', () => {
  // The service worker has to be allowed here, since the first journey reloads the page without a
  // network.
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, serviceWorkers: 'allow' });

  test('a plugin is imported, allowed and used, also after a reload without a network', async ({ page, context }) => {
    await openApp(page);
    await openPlugins(page);
    await expect(page.locator('.qp-empty')).toContainText('Plugins add tools to the map.');
    await importPlugin(page, 'visitors');
    const question = page.locator('#qConsentBackdrop');
    await expect(question).toContainText('Visitors 1.0 by Ranger station');
    await expect(question).toContainText('• Read, add, change and delete your map items (markers, lines and areas)');
    // Cancelling keeps the plugin in the list, switched off. Its checkbox then asks the same
    // question again, which is answered by allowing it.
    await question.getByRole('button', { name: 'Cancel' }).click();
    const card = pluginCard(page, 'Visitors');
    await expect(card).toContainText('Waiting for you to allow it');
    await expect(card.getByRole('checkbox')).not.toBeChecked();
    await card.getByRole('checkbox').click();
    await allowPlugin(page);
    await expect(card).toContainText('Running');

    // Until a worker controls the page, the expression is undefined. Going offline before that
    // would leave the reload with nothing to answer it.
    await expect.poll(() => page.evaluate('navigator.serviceWorker.controller?.state')).toBe('activated');
    await context.setOffline(true);
    await page.reload();
    await waitForMap(page);
    await page.locator('#btnAdd').tap();
    await page.locator('#addObjMenu').getByRole('button', { name: 'Visitors' }).tap();
    const pane = page.locator('.qp-pane');
    await pane.getByLabel('Visitors').fill('12');
    await pane.getByLabel('Trail').fill('North rim');
    await pane.getByRole('button', { name: 'Save' }).tap();
    // The entry joins both fields, trail first: "North rim" and 12 become "North rim: 12".
    await expect(pane.getByRole('option')).toHaveText('North rim: 12');
    await page.getByRole('button', { name: 'Back' }).tap();
    await expect(card).toContainText('Running');
  });

  test('a bad plugin says why it has stopped, and can be deleted while the others go on', async ({ page }) => {
    await openApp(page);
    await openPlugins(page);
    await importPlugin(page, 'visitors');
    await allowPlugin(page);
    // No consent step follows for this plugin or the next one: they start without a question.
    await importPlugin(page, 'recursion');
    await expect(pluginCard(page, 'Recursion')).toContainText(
      'Stopped: activate() failed: InternalError: stack overflow',
    );
    await importPlugin(page, 'loop');
    // This plugin does its endless work only when its tool is pressed, so the import alone does
    // not stop it.
    await page.locator('.qp-chip', { hasText: 'Loop' }).click();
    const loop = pluginCard(page, 'Loop');
    await expect(loop).toContainText('Stopped: a call ran for more than 5 seconds');
    await loop.getByRole('button', { name: 'Delete' }).click();
    // The first Delete is on the card, this one confirms it in the dialog.
    await page.locator('#qDlgBackdrop').getByRole('button', { name: 'Delete' }).click();
    await expect(loop).toBeHidden();
    await expect(pluginCard(page, 'Visitors')).toContainText('Running');
  });
});

test.describe('on a desktop', () => {
  test.use({ viewport: { width: 1440, height: 900 } });

  test('the tool of a plugin is in every menu, and its pane is used by keyboard alone', async ({ page }) => {
    await openApp(page);
    await page.evaluate('openPluginsPanel()');
    await importPlugin(page, 'visitors');
    await allowPlugin(page);
    await page.locator('#dskToolbar').getByRole('button', { name: 'Visitors' }).click();
    const pane = page.locator('.qp-pane');
    await expect(pane).toBeVisible();
    await page.locator('#dskRail').getByRole('button', { name: 'Menu' }).click();
    await page.locator('#drawer').getByRole('button', { name: 'Visitors' }).click();
    await expect(pane).toBeVisible();
    // With the panel closed, the search has to bring it up again and move the focus into it.
    await page.evaluate('closePluginsPanel()');

    await page.keyboard.press('Control+k');
    await page.keyboard.type('visitors');
    await page.keyboard.press('Enter');
    // Tab goes on from the focused element, so the count of key presses below holds only if it
    // starts at the panel itself.
    await expect(page.locator('#pluginsPanel')).toBeFocused();
    await page.keyboard.press('Tab'); // Back
    await page.keyboard.press('Tab');
    await page.keyboard.type('Bear lake');
    await page.keyboard.press('Tab');
    await page.keyboard.type('7');
    // The names only tell where each of the three presses lands; the loop does not check them. A
    // new control in the pane would shift the focus, and Enter would no longer save.
    for (const _ of ['With dogs', 'Choose on the map', 'Save']) await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await expect(pane.getByRole('option')).toHaveText('Bear lake: 7');
    // Saving changes the list in the pane, but must not take the focus from someone who works by
    // keyboard.
    await expect(pane.getByRole('button', { name: 'Save' })).toBeFocused();
  });

  test('whoever writes a plugin sees the change as soon as the file is saved', async ({ page }) => {
    // The browser's own folder takes the place of one that the user chooses.
    const openFolder =
      "navigator.storage.getDirectory().then((root) => root.getDirectoryHandle('mine', { create: true }))";
    // Has to be set before the page loads, so that the app finds this picker when the Folder
    // button is pressed.
    await page.addInitScript(`globalThis.showDirectoryPicker = () => ${openFolder};`);
    // JSON.stringify turns name and text into quoted literals, so quotes and line breaks survive
    // inside the script. What is written reaches the file only when the stream is closed.
    const save = (name: string, text: string) =>
      page.evaluate(`(async () => {
        const file = await (await ${openFolder}).getFileHandle(${JSON.stringify(name)}, { create: true });
        const stream = await file.createWritable();
        await stream.write(${JSON.stringify(text)});
        await stream.close();
      })()`);
    await openApp(page);
    const files = pluginFiles('visitors');
    // All files are in place before the folder is chosen, as a plugin read halfway would lack
    // some.
    for (const [name, text] of Object.entries(files)) await save(name, text);
    await page.evaluate('openPluginsPanel()');
    await page.getByRole('button', { name: 'Folder' }).click();
    await allowPlugin(page);
    await page.locator('.qp-chip').click();
    await expect(page.locator('.qp-pane').getByText('With dogs')).toBeVisible();
    // Nothing is clicked or reloaded after this, so the open pane must change by itself.
    await save('main.js', files['main.js'].replace('With dogs', 'With llamas'));
    await expect(page.locator('.qp-pane').getByText('With llamas')).toBeVisible();
  });
});
