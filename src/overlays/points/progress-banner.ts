/** Says how far long work has come, while the map stays in use. */
import './progress-banner.css';
import { addMessage } from '../../ui/message-stack';

export type ProgressBanner = { update: (text: string) => void; close: () => void };

/** `id` is that of its element, which is there once. */
export function showProgressBanner(id: string): ProgressBanner {
  const banner = document.getElementById(id) ?? document.createElement('div');
  banner.id = id;
  banner.className = 'progress-banner';
  banner.hidden = false;
  if (!banner.isConnected) addMessage(banner);
  return {
    update: (text) => {
      banner.textContent = text;
    },
    close: () => {
      banner.hidden = true;
    },
  };
}
