import { expect, test, vi } from 'vitest';
import { setHost } from '../core/host';
import { createNoticeInbox, showAndroidNotification, showDesktopNotification } from './notifications';

test('the inbox keeps the newest entries and counts the unread ones among them', () => {
  const inbox = createNoticeInbox(3);
  const first = inbox.add('first');
  inbox.open(first);
  for (const title of ['second', 'third', 'fourth']) inbox.add(title);
  expect(inbox.list().map((entry) => entry.title)).toEqual(['fourth', 'third', 'second']);
  expect(inbox.unread()).toBe(3);
  inbox.add('fifth');
  expect(inbox.unread()).toBe(3);
});

test('opening an entry marks it read and runs its action', () => {
  const inbox = createNoticeInbox();
  const action = vi.fn();
  const subscriber = vi.fn();
  const id = inbox.add('Ana', 'At the hut', action);
  inbox.subscribe(subscriber);
  expect(inbox.list()).toMatchObject([{ title: 'Ana', text: 'At the hut', read: false, hasAction: true }]);
  expect(inbox.open(id + 1)).toBe(false);
  expect(subscriber).not.toHaveBeenCalled();
  expect(inbox.open(id)).toBe(true);
  expect(action).toHaveBeenCalledOnce();
  expect(inbox.unread()).toBe(0);
  inbox.markAllRead();
  expect(subscriber).toHaveBeenCalledOnce();
  inbox.clear();
  expect(inbox.list()).toEqual([]);
});

test('the desktop shell shows a notification only while the user looks elsewhere', () => {
  const shown = vi.fn();
  vi.stubGlobal(
    'Notification',
    Object.assign(
      function Notice(...args: unknown[]) {
        shown(...args);
      },
      { permission: 'granted' },
    ),
  );
  vi.stubGlobal('document', { hidden: false, hasFocus: () => false });
  expect(showDesktopNotification('Ana', 'Hello', 'chat')).toBe(false);
  setHost({ kind: 'desktop' });
  expect(showDesktopNotification('A'.repeat(130), 'Hello', 'chat')).toBe(true);
  expect(shown).toHaveBeenCalledExactlyOnceWith('A'.repeat(120), { body: 'Hello', tag: 'chat' });
  vi.stubGlobal('document', { hidden: false, hasFocus: () => true });
  expect(showDesktopNotification('Ana', 'Hello', 'chat')).toBe(false);
});

test('the Android app is asked to show a notification; its failure is no failure here', async () => {
  expect(showAndroidNotification('Ana', 'Hello', 'ana')).toBe(false);
  const showNotification = vi.fn().mockRejectedValue(new Error('blocked'));
  setHost({ kind: 'android', notices: { showNotification } });
  expect(showAndroidNotification('Ana', 'x'.repeat(500), 'ana')).toBe(true);
  expect(showNotification).toHaveBeenCalledWith({ title: 'Ana', text: 'x'.repeat(400), key: 'ana' });
});
