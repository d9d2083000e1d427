/** What the app draws into the title bar of its window, in the desktop shell. */
import { createDesktopBell } from '../../ui/desktop-bell';
import { notificationCenter } from '../../ui/notifications';

export const showWindowChrome = (): void => void createDesktopBell(notificationCenter);
