/*
 * Checks the rules for credentials, the texts for failures and the choice of the gate's mode. All
 * three are worked out from their arguments alone, so the tests need no server and no page.
 */
import { expect, test } from 'vitest';
import { authErrorMessage, requestErrorMessage, validateCredentials } from './auth-errors';
import { classifyGateMode } from './server-probe';

// The padded address passes because it is trimmed before the check, and "short" passes because
// length counts only for new accounts. The last two rows sit on either side of the limit, with 11
// and 12 characters.
test.each([
  ['', 'a long password', false, 'missing_fields'],
  ['ana@example.org', '', false, 'missing_fields'],
  ['ana@example', 'a long password', false, 'invalid_email'],
  ['ana@.org', 'a long password', false, 'invalid_email'],
  ['ana@example.', 'a long password', false, 'invalid_email'],
  ['a na@example.org', 'a long password', false, 'invalid_email'],
  [' ana@example.org ', 'short', false, null],
  ['ana@example.org', 'elevenchars', true, 'weak_password'],
  ['ana@example.org', 'twelve chars', true, null],
])('“%s” with “%s” (new account: %s): %s', (email, password, isNewAccount, fault) => {
  expect(validateCredentials(email, password, isNewAccount)).toBe(fault);
});

test('keys from the page’s address find texts only, and a slow service is told from a lost connection', () => {
  // A plain object would answer to the first two keys with inherited members; the third is simply
  // not in the table.
  for (const key of ['constructor', '__proto__', 'register_failed']) {
    expect(authErrorMessage(key)).toBe('Something went wrong. Check your connection and try again.');
  }
  expect(requestErrorMessage(new DOMException('', 'TimeoutError'))).toContain('took too long to respond');
  expect(requestErrorMessage(new TypeError('Failed to fetch'))).toContain('Could not reach QUARLITH');
});

/**
 * Each row overrides part of this. An unreachable service counts only once a probe has ended.
 */
const online = { isSignedIn: false, isOnline: true, isProbed: true, isReachable: true };
test.each([
  ['while the service answers', {}, 'required'],
  ['before the first probe has ended', { isProbed: false, isReachable: false }, 'required'],
  ['without a network', { isOnline: false }, 'optional'],
  ['when the service does not answer', { isReachable: false }, 'optional'],
  ['for who is signed in', { isSignedIn: true, isOnline: false }, 'skip'],
])('the gate %s', (_, change, mode) => {
  expect(classifyGateMode({ ...online, ...change })).toBe(mode);
});
