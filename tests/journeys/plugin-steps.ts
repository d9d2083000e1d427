/** What journeys with plugins do on their way. The plugins are those of `tests/plugins`. */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, type Page } from '@playwright/test';
import { zipSync } from 'fflate';

/** Plugins keep the lines of their files. */
export const pluginFiles = (name: string): Record<string, string> =>
  Object.fromEntries(
    readdirSync(`tests/plugins/${name}`).map((file) => [file, readFileSync(`tests/plugins/${name}/${file}`, 'utf8')]),
  );

export function packPlugin(name: string): Buffer {
  const files = Object.entries(pluginFiles(name)).map(([file, text]) => [file, Buffer.from(text)]);
  return Buffer.from(zipSync(Object.fromEntries(files)));
}

export const pluginCard = (page: Page, name: string) => page.locator('.qp-card', { hasText: name });

/** Imports the plugin in the open panel. What it asks for is still to be answered. */
export async function importPlugin(page: Page, name: string): Promise<void> {
  const choosing = page.waitForEvent('filechooser');
  await page.locator('#pluginsToolbar').getByRole('button', { name: 'Import' }).click();
  const file = { name: `${name}.quarlplugin`, mimeType: 'application/zip', buffer: packPlugin(name) };
  await (await choosing).setFiles(file);
}

export async function allowPlugin(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  await expect(page.locator('#qConsentBackdrop')).toBeHidden();
}
