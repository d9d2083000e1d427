/** In the desktop shell, the page draws the window's title bar: a bell with the inbox, in the app's colours. */
import { formatRecentTime } from '../core/recent-time';
import './desktop-bell.css';
import { host } from '../core/host';
import { onLocaleChange, translatePlural, translateText } from '../core/i18n/translation';
import { draw, html, icon, nothing } from './markup';
import type { InboxNotice, NoticeInbox } from './notifications';
import { speakerLine } from './speaker';

type TitleBarArea = EventTarget & { visible: boolean };
export type DesktopBell = { bell: HTMLElement; pane: HTMLElement; close: () => void };

/** Undefined where the window has no title bar that a page can draw. */
export function createDesktopBell(inbox: NoticeInbox): DesktopBell | undefined {
  const area = (navigator as { windowControlsOverlay?: TitleBarArea }).windowControlsOverlay;
  if (host().kind !== 'desktop' || !area) return undefined;

  const bar = Object.assign(document.createElement('div'), { id: 'wcoBar' });
  const bell = Object.assign(document.createElement('button'), { id: 'wcoBell', type: 'button' });
  bell.ariaHasPopup = 'dialog';
  const pane = Object.assign(document.createElement('div'), { id: 'wcoNotices', role: 'dialog', hidden: true });
  pane.tabIndex = -1;
  bar.append(bell);
  document.body.append(bar, pane);

  const update = (): void => {
    drawBell(bell, inbox.unread());
    if (!pane.hidden) drawPane(pane, inbox, close);
  };
  const close = (): void => {
    if (pane.hidden) return;
    if (pane.contains(document.activeElement)) bell.focus();
    pane.hidden = true;
    bell.ariaExpanded = 'false';
    inbox.markAllRead();
  };
  const open = (): void => {
    pane.hidden = false;
    bell.ariaExpanded = 'true';
    update();
    pane.focus();
  };
  bell.addEventListener('click', (event) => {
    event.stopPropagation();
    if (pane.hidden) open();
    else close();
  });
  closeFromOutside(bell, pane, close);
  inbox.subscribe(update);
  onLocaleChange(update);
  update();
  followTitleBar(area);
  return { bell, pane, close };
}

function closeFromOutside(bell: HTMLElement, pane: HTMLElement, close: () => void): void {
  document.addEventListener('mousedown', ({ target }) => {
    if (!pane.contains(target as Node) && !bell.contains(target as Node)) close();
  });
  const closeOnEscape = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || pane.hidden) return;
    event.stopPropagation(); // the panels of the map stay open
    close();
  };
  document.addEventListener('keydown', closeOnEscape, true);
}

function drawBell(bell: HTMLElement, count: number): void {
  bell.classList.toggle('unread', count > 0);
  bell.title =
    count > 0
      ? translatePlural('{n} new notification', '{n} new notifications', count)
      : translateText('Notifications');
  bell.ariaLabel = translateText('Notifications');
  const shown = count > 99 ? '99+' : count || '';
  draw(bell, html`${icon('perm_notify', 18)}<span class="wco-count">${shown}</span>`);
}

function drawPane(pane: HTMLElement, inbox: NoticeInbox, close: () => void): void {
  const notices = inbox.list();
  const open = (id: number) => {
    close();
    inbox.open(id);
  };
  pane.ariaLabel = translateText('Notifications');
  draw(
    pane,
    html`
      <div class="wco-head">
        <h2>${translateText('Notifications')}</h2>
        ${toolButton(translateText('Mark all as read'), 'check', inbox.markAllRead)}
        ${toolButton(translateText('Clear all'), 'clear_cache', inbox.clear)}
      </div>
      <div class="wco-list">
        ${notices.map((notice) => noticeRow(notice, open))} ${notices.length === 0 ? emptyText() : nothing}
      </div>
    `,
  );
}

const toolButton = (label: string, iconName: string, press: () => void) =>
  html`<button type="button" class="ui-icon-btn" title=${label} aria-label=${label} @click=${press}>
    ${icon(iconName, 16)}
  </button>`;

const emptyText = () =>
  html`<p class="ui-empty">
    ${translateText('No notifications yet. Messages, people connecting and shared map items show up here.')}
  </p>`;

const noticeRow = ({ id, speaker, title, text, at, read }: InboxNotice, open: (id: number) => void) => html`
  <button type="button" class="wco-row ${read ? '' : 'unread'}" @click=${() => open(id)}>
    <span class="wco-title">${speakerLine(speaker)}${title}</span>
    <time class="wco-time">${formatRecentTime(at)}</time>
    ${text ? html`<span class="wco-text">${text}</span>` : nothing}
  </button>
`;

/** The page starts below the title bar, and the shell draws the window's buttons in the colours of the theme. */
function followTitleBar(area: TitleBarArea): void {
  const root = document.documentElement;
  const followGeometry = () => void root.classList.toggle('wco', area.visible);
  area.addEventListener('geometrychange', followGeometry);
  followGeometry();
  new MutationObserver(sendTitleBarColors).observe(root, { attributeFilter: ['data-theme', 'data-nightmode'] });
  sendTitleBarColors();
}

function sendTitleBarColors(): void {
  const style = getComputedStyle(document.documentElement);
  const color = style.getPropertyValue('--ui-panel').trim();
  const symbolColor = style.getPropertyValue('--ui-text').trim();
  if (!color || !symbolColor) return;
  fetch('/__chrome/overlay', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ color, symbolColor }),
    signal: AbortSignal.timeout(5000),
  }).catch(() => {
    // The window keeps its usual colours.
  });
}
