import { translateText } from './i18n/translation';

const insecure = /^http:\/\/(?!(localhost|127\.0\.0\.1)[:/])/i;

/** On a secure page the browser refuses such addresses, and doesn't say so. Undefined for all that can work. */
export function insecureLinkNotice(url: string): string | undefined {
  if (!insecure.test(url) || globalThis.location?.protocol !== 'https:') return undefined;
  return translateText('the app loads from secure addresses only, so try the link with https://');
}
