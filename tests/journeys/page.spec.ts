/*
 * Loads the page and searches its whole document for three kinds of mistake. Each search runs
 * inside the page and returns a list of offenders, which has to be empty, so a failure names them.
 */
import { expect, test } from '@playwright/test';
import { buildWithAccounts } from './account-service';

test('every control calls an action that exists', async ({ page, context }) => {
  await buildWithAccounts(context);
  await page.goto('/');
  const missing = await page.evaluate(() => {
    const controls = [...document.querySelectorAll<HTMLElement>('[data-click], [data-change], [data-input]')];
    const names = controls.flatMap(({ dataset }) => [dataset.click, dataset.change, dataset.input]);
    // Actions are looked up by name on window. A control without one of the three attributes
    // yields undefined, which the filter drops.
    return [...new Set(names)].filter((name) => name && !(name in window)).sort();
  });
  expect(missing).toEqual([]);
});

test('no element id stands twice', async ({ page }) => {
  await page.goto('/');
  const repeated = await page.evaluate(() => {
    const ids = [...document.querySelectorAll('[id]')].map((element) => element.id);
    // indexOf finds the first place, so each later one is kept: a, b, a gives a.
    return ids.filter((id, index) => ids.indexOf(id) !== index);
  });
  expect(repeated).toEqual([]);
});

test('every text of the page is translated', async ({ page }) => {
  // With this switch, each text from the catalogue stands in brackets.
  await page.addInitScript(() => localStorage.setItem('quarl_i18n_pseudo', '1'));
  await page.goto('/');
  // Texts are read only after the brackets and the languages have arrived.
  await expect(page.locator('#bottomNav')).toContainText('⟦');
  await expect(page.locator('#languageSelect option')).not.toHaveCount(0);
  const english = await page.evaluate(() => {
    // Two letters in a row make a text, so "5 m" passes. The brackets must enclose all of it.
    const isForeign = (text: string) => /\p{L}{2}/u.test(text) && !/^⟦.*⟧$/su.test(text.trim());
    const found: string[] = [];
    for (const element of document.body.querySelectorAll('*')) {
      // Names of languages and maps, and readouts, are the same in every language.
      const sameEverywhere = '#languageSelect, #coordBox, .quarl-scalebar, .quarl-attrib, [translate="no"]';
      if (element.closest(`script, style, ${sameEverywhere}`)) continue;
      for (const name of ['title', 'placeholder', 'aria-label', 'alt']) {
        const value = element.getAttribute(name) ?? '';
        if (isForeign(value)) found.push(`${name}: ${value}`);
      }
      // Only an element's own text nodes count, otherwise each ancestor would report the same text
      // again.
      for (const node of element.childNodes) {
        if (node.nodeType === Node.TEXT_NODE && isForeign(node.textContent ?? '')) found.push(node.textContent ?? '');
      }
    }
    return found;
  });
  expect(english).toEqual([]);
});
