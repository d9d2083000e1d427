/** What happened while the user looked elsewhere: the app's inbox, and the notifications of the operating system. */
import { host } from '../core/host';
import { createListeners } from '../core/listeners';
import { moduleState } from '../core/module-state';

type Entry = {
  id: number;
  at: number;
  /** Who says it where it isn't the app. */
  speaker?: string;
  title: string;
  text: string;
  action?: () => unknown;
  read: boolean;
};
export type InboxNotice = Omit<Entry, 'action'> & { hasAction: boolean };
export type NoticeInbox = ReturnType<typeof createNoticeInbox>;

/** It keeps the newest `max` entries, newest first. */
export function createNoticeInbox(max = 100) {
  const state = moduleState(() => ({ entries: [] as Entry[], lastId: 0 }));
  const subscribers = createListeners('notice-subscriber');
  const unread = (): number => state.entries.filter((entry) => !entry.read).length;

  return {
    unread,

    list: (): InboxNotice[] =>
      state.entries.map(({ action, ...entry }) => ({ ...entry, hasAction: action !== undefined })),

    /** The action runs when the entry is opened. */
    add(title = '', text = '', action?: () => unknown, speaker?: string): number {
      const entry = { id: ++state.lastId, at: Date.now(), speaker, title, text, action, read: false };
      state.entries = [entry, ...state.entries].slice(0, max);
      subscribers.tell();
      return entry.id;
    },

    markAllRead(): void {
      if (unread() === 0) return;
      for (const entry of state.entries) entry.read = true;
      subscribers.tell();
    },

    clear(): void {
      state.entries = [];
      subscribers.tell();
    },

    /** False when there is no such entry. */
    open(id: number): boolean {
      const entry = state.entries.find((candidate) => candidate.id === id);
      if (!entry) return false;
      entry.read = true;
      subscribers.tell();
      entry.action?.();
      return true;
    },

    subscribe: subscribers.add,
  };
}

export const notificationCenter = createNoticeInbox();

const cutTitle = (title: string): string => title.slice(0, 120);
const cutText = (text: string): string => text.slice(0, 400);

/** Only in the desktop shell, while the user looks at another window. True when it was shown. */
export function showDesktopNotification(title: string, text: string, tag?: string): boolean {
  if (host().kind !== 'desktop' || (!document.hidden && document.hasFocus())) return false;
  try {
    if (Notification.permission !== 'granted') return false;
    const notification = new Notification(cutTitle(title), { body: cutText(text), tag });
    notification.onclick = () => window.focus();
    return true;
  } catch {
    return false; // the inbox has the entry
  }
}

/** Only in the Android app. True when the system was asked to show it. */
export function showAndroidNotification(title: string, text: string, key: string): boolean {
  const { notices } = host();
  if (!notices) return false;
  notices.showNotification({ title: cutTitle(title), text: cutText(text), key }).catch(() => {
    // The inbox has the entry.
  });
  return true;
}
