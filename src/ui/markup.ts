/** Markup made by code. Values are put in as text; only this module inserts ready markup. */
import { html, nothing, render, svg, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { iconSpan, renderIconSvg } from './icons';

export { html, live, nothing, repeat, svg, type TemplateResult };

/** An icon of the app's set, or the thumbnail of a basemap or overlay key. */
export const icon = (name: string, size?: number, label?: string): TemplateResult =>
  fixedMarkup(iconSpan(name, label, size));

/** The glyph of a layer, also where the app has a picture or an icon of that name. */
export const layerIcon = (name: string, size?: number): TemplateResult => svgIcon(renderIconSvg(name, size, true));

/** An icon that the app has drawn itself. */
export const svgIcon = (drawing: string): TemplateResult =>
  fixedMarkup(`<span class="ui-icon" aria-hidden="true">${drawing}</span>`);

/** Lists draw hundreds of icons: each markup is parsed once. */
const fixedTemplates = new Map<string, TemplateResult>();
function fixedMarkup(markup: string): TemplateResult {
  const template = fixedTemplates.get(markup) ?? html(Object.assign([markup], { raw: [markup] }));
  fixedTemplates.set(markup, template);
  return template;
}

/** A translated sentence made by `translateHtml`, which has escaped all but its fragments. */
export const translatedHtml = (markup: string) => unsafeHTML(markup);

/** Draws into an element of the page that is empty in the markup. A missing element is skipped. */
export function draw(target: string | HTMLElement, content: TemplateResult | typeof nothing): void {
  const element = typeof target === 'string' ? globalThis.document?.getElementById(target) : target;
  if (element) render(content, element);
}
