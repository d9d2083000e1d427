import { translateText } from './i18n/translation';

/** The page's policy stops requests to such addresses, and the browser doesn't say so. Undefined for all others. */
export function insecureLinkNotice(url: string): string | undefined {
  if (!/^http:/i.test(url) || URL.parse(url)?.origin === globalThis.location?.origin) return undefined;
  return translateText('the app loads from secure addresses only, so try the link with https://');
}
