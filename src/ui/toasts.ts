/**
 * Passing messages. They are quiet: only warnings, errors and texts that read as a failure reach the screen. Every
 * failure should carry its type, since the words are recognised in English alone.
 */
import { moduleState } from '../core/module-state';
import { draw, html } from './markup';
import { addMessage } from './message-stack';
import { speakerLine } from './speaker';
import './toasts.css';

/** `speaker` says who speaks where it isn't the app. */
export type ToastOptions = number | { type?: string; duration?: number; speaker?: string };
export type ToastPolicy = { show: boolean; duration: number };

const failureWords =
  /\b(fail|failed|failure|error)\b|denied|could not|couldn't|cannot|can't|unable|not supported|not available|too large|storage full|invalid|unavailable/i;

const usualDuration = 6000;
export const shortestDuration = 2500;

const state = moduleState(() => ({ removal: undefined as ReturnType<typeof setTimeout> | undefined }));

const asText = (message: unknown): string => String(message ?? '').trim();

export function resolveToastPolicy(message: unknown, options?: ToastOptions): ToastPolicy {
  const text = asText(message);
  const duration = typeof options === 'number' ? options : options?.duration || usualDuration;
  const hasUrgentType = typeof options === 'object' && ['error', 'warn'].includes(options?.type ?? '');
  return { show: text !== '' && (hasUrgentType || failureWords.test(text)), duration };
}

/** A number as options is the duration in milliseconds. */
export function showToast(message: unknown, options?: ToastOptions): void {
  const { show, duration } = resolveToastPolicy(message, options);
  const speaker = typeof options === 'object' ? options.speaker : undefined;
  if (show) showStatusBanner(asText(message), duration, speaker);
}

function showStatusBanner(text: string, duration: number, speaker?: string): void {
  if (!globalThis.document?.body) return;
  document.getElementById('qStatusBanner')?.remove();
  // A screen reader announces an alert when it is added to the page.
  const banner = Object.assign(document.createElement('div'), {
    id: 'qStatusBanner',
    role: 'alert',
  });
  draw(banner, html`${speakerLine(speaker)}${text}`);
  addMessage(banner);
  clearTimeout(state.removal);
  state.removal = setTimeout(() => banner.remove(), Math.max(shortestDuration, duration));
}

/** For work that takes a while: the message stays until the work is done, also when others come and go. */
export async function showToastWhile<Result>(message: string, run: () => Promise<Result>): Promise<Result> {
  const banner = Object.assign(document.createElement('div'), {
    className: 'q-working',
    role: 'status',
    textContent: message,
  });
  addMessage(banner);
  try {
    return await run();
  } finally {
    banner.remove();
  }
}

const patience = 3000; // ms

/** For work that is mostly done before anyone would ask: the message comes only when it takes longer. */
export async function showToastIfSlow<Result>(message: string, work: Promise<Result>): Promise<Result> {
  const timer = setTimeout(() => void showToastWhile(message, () => work.catch(() => {})), patience);
  return work.finally(() => clearTimeout(timer));
}
