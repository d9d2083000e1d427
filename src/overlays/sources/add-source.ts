/** The dialog that takes the address of a map service. */

import { translateText } from '../../core/i18n/translation';
import { insecureLinkNotice } from '../../core/insecure-links';
import { moduleState } from '../../core/module-state';
import { draw, html } from '../../ui/markup';
import { closePanel, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import type { CustomSource } from './custom-source';
import { completeAddress, isTileTemplate, queryValue, serviceAddress, tileTemplate } from './source-address';
import { newSourceId } from './source-store';
import { addAndShowSource } from './source-switch';
import './add-source.css';

/**
 * The form has no field for the kind, so it's kept here from the opening of the dialog until the
 * save. `showInputs` and `readSource` both branch on it.
 */
const state = moduleState(() => ({ kind: 'wms' as CustomSource['kind'] }));

const form = () => document.getElementById('addSourceForm') as HTMLFormElement;
const field = (name: string) => form().elements.namedItem(name) as HTMLInputElement | HTMLSelectElement;
const typed = (name: string): string => field(name).value.trim();

export function openAddSourceDialog(kind: CustomSource['kind']): void {
  state.kind = kind;
  // A part without `data-for` isn't touched and stays for both kinds.
  for (const part of document.querySelectorAll<HTMLElement>('#addSourceDialog [data-for]')) {
    part.hidden = part.dataset.for !== kind;
  }
  // Only what names one particular service is emptied. The choices in `service`, `format` and
  // `wfsStyle` stay as they were last time.
  for (const name of ['name', 'url', 'layers', 'wfsType']) field(name).value = '';
  field('opacity').value = '70';
  // Values set by a script fire no `input` event, so without this call the placeholder and the
  // percentage would still show the previous state.
  showInputs();
  openPanelOver('addSourceDialog');
}

export const closeAddSourceDialog = (): void => closePanel('addSourceDialog');

function showInputs(): void {
  // The `service` choice counts only for the kind `wms`. With `wmts` chosen there, the example
  // address ends in `{z}/{x}/{y}.png`.
  const path = state.kind === 'wfs' ? 'wfs' : field('service').value === 'wmts' ? '{z}/{x}/{y}.png' : 'wms';
  (field('url') as HTMLInputElement).placeholder = `https://example.com/${path}`;
  draw('addSourceOpacity', html`${field('opacity').value}%`);
}

/** A source that can't work is refused, and what was typed stays. */
export function saveCustomSource(): void {
  // A string is the message for the user, an object is a source ready to add. The dialog closes
  // only when `addAndShowSource` reports success.
  const source = readSource();
  if (typeof source === 'string') showToast(source, { type: 'warn' });
  else if (addAndShowSource(source)) closeAddSourceDialog();
}

/** Or what is wrong with it. */
function readSource(): CustomSource | string {
  const name = typed('name');
  if (!name || !typed('url')) return translateText('Name and URL are required');
  const address = completeAddress(typed('url'));
  const opacity = Number.parseInt(field('opacity').value, 10);
  // The check for NaN keeps an opacity of 0, which `|| 70` would turn into 70.
  const common = { id: newSourceId(), name, opacity: Number.isNaN(opacity) ? 70 : opacity, visible: true };
  if (state.kind === 'wfs') {
    const wfsType = typed('wfsType');
    if (!wfsType) return translateText('Feature Type is required for WFS');
    const wfsStyle = field('wfsStyle').value;
    // The notice takes precedence: a source is built only when `insecureLinkNotice` returns null
    // or undefined.
    return insecureLinkNotice(address) ?? { ...common, kind: 'wfs', url: serviceAddress(address), wfsType, wfsStyle };
  }
  const template = tileTemplate(address);
  // So a template typed while `wms` is chosen is still saved as `wmts`. The reverse, `wmts` chosen
  // for an address that is no template, is refused in the next line.
  const service = isTileTemplate(template) ? 'wmts' : field('service').value; // an address of tiles says so itself
  if (service === 'wmts' && !isTileTemplate(template)) return translateText('Source has no URL template');
  const url = service === 'wmts' ? template : serviceAddress(address);
  // Typed layers win over those in the address. With the field empty, an address with
  // `layers=roads` gives `roads`. They are read from `address`, not from the `url` that
  // `serviceAddress` returned.
  const layers = typed('layers') || (queryValue(address, 'layers') ?? '');
  const format = field('format').value;
  return insecureLinkNotice(url) ?? { ...common, kind: 'wms', url, service, layers, format };
}

export function followAddSourceForm(): void {
  form()?.addEventListener('submit', (event) => {
    // Otherwise the browser would submit the form itself and load a new page.
    event.preventDefault();
    saveCustomSource();
  });
  // `input` events bubble, so one listener on the form serves all its fields.
  form()?.addEventListener('input', showInputs);
}
