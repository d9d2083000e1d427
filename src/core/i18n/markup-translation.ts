/** Translates the page's marked elements, `<b data-i18n="ui.close">Close</b>`, also those added to the page later. */
import { moduleState } from '../module-state';
import { hasCatalogs, hasTranslationKey, translateKey } from './catalogs';

const translatedAttributes = ['title', 'placeholder', 'aria-label', 'alt', 'value'];
const attributeMarkers = translatedAttributes.map((name) => `[data-i18n-${name}]`).join();
/**
 * Tells cheaply whether an added node needs a translation at all.
 */
const anyMarker = `[data-i18n],${attributeMarkers}`;

const state = moduleState(() => ({ observer: undefined as MutationObserver | undefined }));

/** Returns how many texts and attributes below the root, and on it, have a translation. */
export function translate(root: ParentNode | null = globalThis.document ?? null): number {
  // Without a DOM or catalogues the markup keeps the text it was written with.
  if (!root?.querySelectorAll || !hasCatalogs()) return 0;
  let count = 0;
  for (const element of root.querySelectorAll('[data-i18n]')) count += translateContent(element, console.warn);
  for (const element of root.querySelectorAll(attributeMarkers)) count += translateAttributes(element);
  // `querySelectorAll` leaves out the root itself, which matters for added nodes that carry a
  // marker. A document is no Element and is skipped here.
  if (root instanceof Element) count += translateContent(root) + translateAttributes(root);
  return count;
}

function translateContent(element: Element, warn?: (message: string, element: Element) => void): number {
  const key = element.getAttribute('data-i18n');
  if (!key) return 0;
  if (element.childElementCount > 0) {
    warn?.(
      `[i18n] data-i18n on an element with children would delete them; move it to the text span. key=${key}`,
      element,
    );
    return 0;
  }
  // Has to come before `translateKey`, which answers an unknown key with the key itself and would
  // put that on the page.
  if (!hasTranslationKey(key)) {
    warn?.(
      `[i18n] no catalog entry for ${key}; keeping the markup's own text. Declare it in scripts/i18n-manual.`,
      element,
    );
    return 0;
  }
  const text = translateKey(key);
  // Setting even the same text replaces the text node and wakes the observer. What it then gets is
  // a text node, no Element, so a translation doesn't set off another one.
  if (element.textContent !== text) element.textContent = text;
  return 1;
}

function translateAttributes(element: Element): number {
  let count = 0;
  for (const name of translatedAttributes) {
    const key = element.getAttribute(`data-i18n-${name}`);
    // An unknown key leaves the attribute as it is, without the warning that texts get.
    if (!key || !hasTranslationKey(key)) continue;
    const text = translateKey(key);
    if (element.getAttribute(name) !== text) element.setAttribute(name, text);
    count++;
  }
  return count;
}

/**
 * Further calls do nothing while an observer is kept in the state. Only added nodes are watched: a
 * marker set later on an element already on the page waits for the next `translate`.
 */
export function observeMarkup(): void {
  if (state.observer || !globalThis.document || !globalThis.MutationObserver) return;
  state.observer = new MutationObserver((changes) => {
    for (const node of changes.flatMap((change) => [...change.addedNodes])) {
      // A node is translated when it or something below it is marked; `translate` covers both.
      if (node instanceof Element && (node.matches(anyMarker) || node.querySelector(anyMarker))) translate(node);
    }
  });
  state.observer.observe(document.documentElement, { childList: true, subtree: true });
}
