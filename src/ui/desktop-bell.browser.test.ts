import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setHost } from '../core/host';
import { createDesktopBell, type DesktopBell } from './desktop-bell';
import { createNoticeInbox } from './notifications';

afterEach(() => {
  document.body.replaceChildren();
  document.documentElement.classList.remove('wco');
  Reflect.deleteProperty(navigator, 'windowControlsOverlay');
});

function useDesktopShell() {
  const titleBar = Object.assign(new EventTarget(), { visible: true });
  Object.defineProperty(navigator, 'windowControlsOverlay', { value: titleBar, configurable: true });
  setHost({ kind: 'desktop' });
  const post = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  return { titleBar, post };
}

test('a browser tab has no bell', () => {
  expect(createDesktopBell(createNoticeInbox())).toBeUndefined();
  expect(document.getElementById('wcoBar')).toBeNull();
});

test('the bell counts unread notices, and closing the pane marks them read', async () => {
  useDesktopShell();
  const inbox = createNoticeInbox();
  const { bell, pane } = createDesktopBell(inbox) as DesktopBell;
  const open = vi.fn();
  for (let number = 0; number < 100; number++) inbox.add('Ana', `Message ${number}`, open);
  const count = bell.querySelector('.wco-count');
  expect(count?.textContent).toBe('99+');
  expect(bell.title).toBe('100 new notifications');

  bell.click();
  expect(pane.querySelectorAll('.wco-row.unread')).toHaveLength(100);
  await userEvent.keyboard('{Escape}');
  expect(pane.hidden).toBe(true);
  expect(count?.textContent).toBe('');

  bell.click();
  pane.querySelector<HTMLElement>('.wco-row')?.click();
  expect(open).toHaveBeenCalledOnce();
  expect(pane.hidden).toBe(true);
  bell.click();
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(pane.hidden).toBe(true);
});

test('the page makes room for the title bar and sends its colours after a change of the theme', async () => {
  const { titleBar, post } = useDesktopShell();
  const root = document.documentElement;
  root.style.cssText = '--ui-panel: #111; --ui-text: #eee';
  createDesktopBell(createNoticeInbox());
  expect(root.classList.contains('wco')).toBe(true);
  expect(post.mock.lastCall).toMatchObject(['/__chrome/overlay', { body: '{"color":"#111","symbolColor":"#eee"}' }]);
  root.style.cssText = '--ui-panel: #fff; --ui-text: #222';
  root.dataset.theme = 'light';
  await expect.poll(() => post.mock.lastCall?.[1]?.body).toBe('{"color":"#fff","symbolColor":"#222"}');
  titleBar.visible = false;
  titleBar.dispatchEvent(new Event('geometrychange'));
  expect(root.classList.contains('wco')).toBe(false);
  root.style.cssText = '';
});
