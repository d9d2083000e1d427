/** A report to the makers of the app: what it says, and what its sender learns from the service's answer. */
import { APP_VERSION } from '../../core/app-version';
import { fetchData } from '../../core/fetch-data';
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { readLocalText } from '../../core/storage/local-text';

export const maxMessage = 5000;
const timeLimit = 30_000;

export type FeedbackCategory = 'bug' | 'idea' | 'other';

/** As it is sent. What has no value is left out. */
export type FeedbackReport = {
  category: FeedbackCategory;
  message: string;
  email?: string;
  /** A line about app and device. */
  diag?: string;
  anonId?: string;
  platform?: string;
  appVersion?: string;
};

export type FeedbackResult = { ok: true } | { ok: false; status: number; retry: boolean; message: string };

const getAnonId = (): string => readLocalText('quarl_anon_id') ?? '';

export function buildFeedbackReport(
  report: Pick<FeedbackReport, 'category' | 'message' | 'email' | 'diag'>,
): FeedbackReport {
  const { category, message, email, diag } = report;
  return {
    category,
    message: message.trim(),
    email: email?.trim() || undefined,
    diag: diag?.trim() || undefined,
    anonId: getAnonId() || undefined,
    platform: host().kind,
    appVersion: APP_VERSION,
  };
}

/** Such as "QUARLITH 1.18.18 · web · X11; Linux x86_64". */
export function feedbackDetailsLine(): string {
  const [, system = ''] = navigator.userAgent.match(/\(([^)]*)\)/) ?? [];
  const os = system.split(';', 2).join(';').trim();
  return [`QUARLITH ${APP_VERSION}`, host().kind, os].filter(Boolean).join(' · ');
}

const rejections = new Map([
  ['empty_message', () => translateText('Please tell us what happened first.')],
  ['message_too_long', () => translateText('Please keep it under 5000 characters.')],
  ['bad_email', () => translateText('That email address does not look right.')],
  ['diag_too_long', () => translateText('The app details are too long.')],
]);

/** What is wrong with a report, as the service names it. */
export const rejectionText = (error: unknown): string =>
  rejections.get(String(error))?.() ??
  translateText('That report was rejected. Please check the fields and try again.');

const busyText = (error: unknown): string =>
  error === 'daily_limit'
    ? translateText("You've sent a lot of reports today — please try again tomorrow.")
    : translateText('Too many requests just now. Please try again in a minute.');

/** Without an answer, the status is 0. */
export function classifyFeedbackReply(status: number, error?: unknown): FeedbackResult {
  if (status >= 200 && status < 300) return { ok: true };
  if (status === 400) return { ok: false, status, retry: false, message: rejectionText(error) };
  if (status === 429) return { ok: false, status, retry: false, message: busyText(error) };
  return { ok: false, status, retry: true, message: unreachableText() };
}

function unreachableText(): string {
  const { supportContact } = services;
  return supportContact
    ? translateText(
        "Could not reach the server. Your report is saved and will send when you're back online — or email {SUPPORT_EMAIL}.",
        { SUPPORT_EMAIL: supportContact },
      )
    : translateText("Could not reach the server. Your report is saved and will send when you're back online.");
}

/** It never throws. */
export async function sendFeedbackReport(report: FeedbackReport): Promise<FeedbackResult> {
  try {
    const response = await fetchData(`${services.account}/v1/feedback`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(report),
      signal: AbortSignal.timeout(timeLimit),
    });
    const reply = response.ok ? null : await response.json().catch(() => null);
    return classifyFeedbackReply(response.status, reply?.error);
  } catch (error) {
    console.warn('[feedback] network error', error);
    return classifyFeedbackReply(0);
  }
}
