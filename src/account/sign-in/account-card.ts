/** The account: who is signed in, with the way out; or the form to sign in. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { openDialogBox } from '../../ui/dialogs';
import { draw, html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { closeOtherSheets } from '../../ui/sheets';
import { callAccountApi } from '../session/account-api';
import { readAccountRecord } from '../session/account-record';
import { accountListeners, currentSession, currentUser, isSignedIn } from '../session/account-state';
import { createAccount, signInWithPassword, signOutAccount } from '../session/session';
import './account-card.css';
import {
  changeForm,
  createSignInForm,
  divider,
  emailField,
  passwordField,
  providerButtons,
  readForm,
  type SignInForm,
  submitButton,
  submitForm,
} from './sign-in-form';
import { websiteLink } from './website-link';

/**
 * Both names can be null, while avatarUrl is an empty string when the service sends none, so it
 * can be tested without a null check.
 */
type Profile = { email: string | null; callsign: string | null; avatarUrl: string };

/**
 * Kept outside the dialog, so a profile fetched for one opening is drawn at once in the next, and
 * a late answer still finds the card that is open by then.
 */
const state = moduleState(() => ({
  /** What the service knows of the user. */
  profile: undefined as { user: string | null; profile: Profile } | undefined,
  card: undefined as { draw: () => void; close: () => void } | undefined,
}));

/**
 * Settles only when the dialog has closed. Until then the card is redrawn from two sides: by the
 * form through drawCard, and by account changes and the fetched profile through state.card.
 */
export async function openAccountCard(): Promise<void> {
  closeOtherSheets();
  const end = new AbortController();
  const closed = openDialogBox<void>('accountCard', undefined, (close, box) => {
    const drawCard = () => draw(box, cardContent());
    // The form is made once, outside cardContent, so its mode and error outlast a redraw. It must
    // not draw while it is being created, because cardContent is defined only on the next line.
    const form = createSignInForm({ draw: drawCard, signal: end.signal });
    // Who is signed in is asked at every draw, which is how a sign-in turns the form into the
    // profile without opening a new dialog.
    const cardContent = () => html`${cardHeader(close)} ${isSignedIn() ? profileView() : signInView(form)}`;
    state.card = { draw: drawCard, close };
    return cardContent();
  });
  // Relies on the callback above having run before openDialogBox returned. The local copy keeps
  // this opening's listener on its own card even when state.card changes later.
  const { card } = state;
  const stopListening = accountListeners.add((change) => (change === 'signed-out' ? card?.close() : card?.draw()));
  // Not awaited: the card first shows a name made from the session's email and is drawn again when
  // the profile arrives.
  void fetchAccountProfile();
  await closed;
  // Ends the signal that the form was given, so that work tied to it doesn't go on for a card that
  // has gone.
  end.abort();
  stopListening();
  // If another card was opened before this one finished closing, state.card already belongs to
  // that one. Clearing it regardless would cut the newer card off from profile updates.
  if (state.card === card) state.card = undefined;
}

/**
 * The translate attribute keeps a browser's translator off the name; the line beside it goes
 * through the app's own translation instead.
 */
const cardHeader = (close: () => void) => html`
  <header class="acct-head">
    <img src="/icons/icon-192.png" width="44" height="44" alt="" />
    <p class="acct-brand" translate="no"><b>QUARLITH</b><span>${translateText('GIS · MAPS · FIELD')}</span></p>
    <button type="button" class="ui-icon-btn" aria-label=${translateText('Close')} @click=${close}>
      ${icon('close')}
    </button>
  </header>
`;

// Signed in

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/**
 * A failed request, a refusal or an answer without data leaves the last profile as it was, and the
 * card goes on with what it shows.
 */
async function fetchAccountProfile(): Promise<void> {
  const user = currentUser();
  if (!user) return;
  const answer = await callAccountApi('/v1/account/me', { auth: true }).catch(() => undefined);
  if (!answer?.ok || !answer.data) return;
  const profile = { ...readAccountRecord(answer.data), avatarUrl: textOf(answer.data.avatarUrl) };
  // Stored with the user read before the request. If someone else has signed in meanwhile,
  // profileView finds that the users differ and ignores this profile.
  state.profile = { user, profile };
  state.card?.draw();
}

/**
 * Signing out has no close of its own here: the card goes when the listener in openAccountCard
 * hears of 'signed-out'.
 */
function profileView(): TemplateResult {
  const { email } = currentSession();
  const profile = state.profile?.user === currentUser() ? state.profile.profile : undefined;
  const ownName = profile?.callsign || email?.split('@')[0];
  const initials = (ownName ?? '').trim().slice(0, 2).toUpperCase() || '?';
  const row = (iconName: string, label: string) => html`
    ${icon(iconName)}<span class="ui-row-text ui-row-label">${label}</span>
  `;
  return html`
    <div class="acct-user">
      <span class="acct-avatar" aria-hidden="true">${initials}${avatar(profile?.avatarUrl)}</span>
      <div>
        <h2 class="q-dlg-title">${ownName || translateText('Account')}</h2>
        <p>${email}</p>
      </div>
    </div>
    <div class="ui-group">
      ${websiteLink('/account', html`${row('globe', translateText('Manage on the web'))}${icon('chevron_right')}`, 'ui-row')}
      <button type="button" class="ui-row" @click=${signOutAccount}>${row('sign_out', translateText('Sign out'))}</button>
    </div>
    <footer class="si-links">
      ${websiteLink('/privacy', translateText('Privacy'))} ${websiteLink('/terms', translateText('Terms'))}
      ${websiteLink('/account/#close', translateText('Delete account'), 'si-link acct-danger')}
    </footer>
  `;
}

/** It lies over the initials, which show when it can't be loaded. */
const avatar = (address = '') =>
  address.startsWith('https://')
    ? html`<img
        src=${address}
        alt=""
        referrerpolicy="no-referrer"
        @error=${({ currentTarget }: Event) => (currentTarget as HTMLElement).remove()}
      />`
    : nothing;

// Signed out

function submit(form: SignInForm, event: Event): void {
  // The form is marked novalidate, so the browser lets empty fields through and they have to be
  // caught here.
  const { email, password, isRemembered } = readForm(event);
  if (!email || !password) {
    changeForm(form, { error: translateText('Enter your email and password.') });
    return;
  }
  // Both functions take the same three arguments, so the form's mode alone decides which one
  // submitForm gets to run.
  void submitForm(
    form,
    () => (form.isNewAccount ? createAccount : signInWithPassword)(email, password, isRemembered),
    translateText('Could not reach the server. Check your connection and try again.'),
  );
}

/**
 * One form serves both modes: the title doubles as the label of the submit button, and the link at
 * the end flips the mode. It clears the error too, since that was about the mode being left.
 */
function signInView(form: SignInForm): TemplateResult {
  const { isNewAccount } = form;
  const title = isNewAccount ? translateText('Create account') : translateText('Sign in');
  return html`
    <h2 class="q-dlg-title">${title}</h2>
    <p class="q-dlg-msg">${translateText('Keep your map items the same on all your devices')}</p>
    ${providerButtons(form)} ${divider(form)}
    <form class="si-form" novalidate @submit=${(event: Event) => submit(form, event)}>
      ${emailField('mail', translateText('name@example.com'))} ${passwordField(form, translateText('Your password'))}
      <div class="acct-remember">
        <label><input type="checkbox" name="remember" checked /> ${translateText('Remember me')}</label>
        ${websiteLink('/account', translateText('Forgot password?'))}
      </div>
      ${submitButton(form, title, 'next')}
    </form>
    <p class="si-switch">
      ${isNewAccount ? translateText('Already have an account?') : translateText('No account?')}
      <button
        type="button"
        class="si-link"
        @click=${() => changeForm(form, { isNewAccount: !isNewAccount, error: '' })}
      >
        ${isNewAccount ? translateText('Sign in') : translateText('Create one')}
      </button>
    </p>
  `;
}
