/** The drawer: every page and action of the app. Its rows name their page actions in the markup. */
import { services } from '../core/services';
import { closePanel, isPanelOpen, togglePanel } from '../ui/sheets';
import { showServiceLink } from './service-link';
import './drawer.css';

export function toggleDrawer(): void {
  togglePanel('drawer');
  if (isPanelOpen('drawer')) document.querySelector('.drawer-body')?.scrollTo(0, 0);
}
export const closeDrawer = (): void => closePanel('drawer');

/** A row runs its own action first; then the drawer closes, unless the row says `data-keeps-drawer`. */
export function initDrawer(): void {
  document.getElementById('drawer')?.addEventListener('click', ({ target }) => {
    const row = target instanceof Element && target.closest('.drawer-action');
    if (row && !row.hasAttribute('data-keeps-drawer')) closePanel('drawer');
  });
  showServiceLink('drawerWebsite', services.website);
  showServiceLink('drawerDocumentation', services.documentation);
}
