/** The menu beside the locate button: what can be done with the GPS position. */
import './gps-actions-menu.css';

function setMenuOpen(open: boolean): void {
  document.getElementById('gpsActionsWrap')?.classList.toggle('open', open);
  const button = document.getElementById('btnGpsActions');
  button?.classList.toggle('open', open);
  button?.setAttribute('aria-expanded', String(open));
}

export const isGpsActionsMenuOpen = (): boolean =>
  document.getElementById('gpsActionsWrap')?.classList.contains('open') ?? false;

export const toggleGpsActions = (): void => setMenuOpen(!isGpsActionsMenuOpen());

export const closeGpsActionsMenu = (): void => setMenuOpen(false);
