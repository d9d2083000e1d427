/** What the user is told when a sign-in fails. */
import { translateText } from '../../core/i18n/translation';

/** By the key of the service or of this app. The keys also come from the page's address. */
const texts = new Map([
  ['invalid_credentials', 'Email or password is incorrect.'],
  ['email_in_use', 'That email already has an account — try signing in.'],
  ['weak_password', 'Password must be at least 12 characters.'],
  ['invalid_email', 'Enter a valid email address.'],
  ['too_many_attempts', 'Too many sign-in attempts. Wait a few minutes and try again.'],
  ['missing_fields', 'Enter your email and password.'],
  ['invalid_callsign', 'Pick a callsign between 2 and 32 characters.'],
  ['unreachable', 'Could not reach QUARLITH. Check your connection and try again.'],
  ['oauth_account', 'That account signs in with Google, Microsoft or Yahoo — use the buttons above.'],
  [
    'email_needs_password_signin',
    'That email already has a QUARLITH account. Sign in with your password, then link this provider from your account.',
  ],
  ['sign_in_cancelled', 'Sign-in was canceled.'],
  ['sign_in_timeout', 'Sign-in took too long. Try again.'],
  ['sign_in_expired', 'That sign-in attempt expired. Try again.'],
  ['sign_in_failed', 'Could not finish signing in with that account. Try again, or use your email and password.'],
  ['invalid_or_expired_code', 'That sign-in link has already been used. Try again.'],
  ['provider_not_configured', 'That sign-in option is not available right now.'],
  ['identity_in_use', 'That account is already linked to a different QUARLITH account.'],
  ['account_closed', 'That account has been closed.'],
  ['password_not_set', 'Set a password first — your account signs in with a provider.'],
  ['last_sign_in_method', 'That is the only way into your account. Set a password before removing it.'],
  ['not_signed_in', 'Sign in first.'],
]);

/**
 * A Map finds only the keys put into it, so a string such as "constructor" gets the general text
 * and not an inherited member.
 */
export const authErrorMessage = (key: string): string =>
  texts.get(key) ?? translateText('Something went wrong. Check your connection and try again.');

/** For a request without an answer. */
export const requestErrorMessage = (error: unknown, unreachable = authErrorMessage('unreachable')): string =>
  (error as Partial<Error>)?.name === 'TimeoutError'
    ? translateText('The server took too long to respond. Check your connection and try again.')
    : unreachable;

/**
 * The text for weak_password spells this number out, so the two have to change together.
 */
const shortestPassword = 12;

/** The key of what is wrong with them, or null. */
export function validateCredentials(email: string, password: string, isNewAccount: boolean): string | null {
  // Comes first so that an empty field is reported as missing and not as a malformed address. An
  // email of spaces alone counts as empty; the password is not trimmed, as spaces may be part of
  // it.
  if (!email.trim() || !password) return 'missing_fields';
  // Wants one @, no spaces, and a dot with something on both sides of it after the @:
  // "ana@example" and "ana@.org" both fail. Only a trimmed copy is tested; the caller's string
  // keeps its spaces.
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email.trim())) return 'invalid_email';
  // An existing account may have a shorter password, which must still be let through. For a new
  // one, 11 characters give weak_password and 12 give null.
  return isNewAccount && password.length < shortestPassword ? 'weak_password' : null;
}
