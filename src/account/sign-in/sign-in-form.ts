/**
 * What the sign-in gate and the account card share: e-mail, password, the provider buttons and the line that tells why a
 * sign-in failed. Drawing again keeps what was typed. A sign-in that succeeds is told by `accountListeners`.
 */
import { translateText } from '../../core/i18n/translation';
import { html, icon, nothing } from '../../ui/markup';
import type { SignInResult } from '../session/session';
import { authErrorMessage, requestErrorMessage } from './auth-errors';
import { signInWithProvider, takePendingAuthError } from './provider-accounts';
import { providerMark } from './provider-marks';
import { listProviders, type Provider } from './provider-sign-in';
import './sign-in-form.css';

type Owner = {
  draw: () => void;
  /** When the form has gone: nobody waits for a provider any more. */
  signal: AbortSignal;
};

export type SignInForm = Owner & {
  isNewAccount: boolean;
  isPasswordShown: boolean;
  isBusy: boolean;
  error: string;
  providers: Provider[];
  /** The provider in whose window the user is signing in. */
  waitingFor: string;
};

/** The page is leaving for a provider's: nothing has failed. */
const textOf = (key: string | null): string => (!key || key === 'redirecting' ? '' : authErrorMessage(key));

export function createSignInForm(owner: Owner): SignInForm {
  const form: SignInForm = {
    ...owner,
    isNewAccount: false,
    isPasswordShown: false,
    isBusy: false,
    error: textOf(takePendingAuthError()),
    providers: [],
    waitingFor: '',
  };
  void loadProviders(form);
  return form;
}

export function changeForm(form: SignInForm, changes: Partial<SignInForm>): void {
  Object.assign(form, changes);
  if (!form.signal.aborted) form.draw();
}

export async function loadProviders(form: SignInForm): Promise<void> {
  changeForm(form, { providers: await listProviders() });
}

// Signing in

async function showFailure(
  form: SignInForm,
  signIn: Promise<SignInResult>,
  wordFailure: (error: unknown) => string,
): Promise<void> {
  try {
    const result = await signIn;
    if (!result.ok) form.error = textOf(result.error);
  } catch (error) {
    form.error = wordFailure(error);
  }
}

/** Nothing happens while the last sign-in hasn't ended. `unreachable` is said when there was no answer. */
export async function submitForm(
  form: SignInForm,
  signIn: () => Promise<SignInResult>,
  unreachable?: string,
): Promise<void> {
  if (form.isBusy) return;
  changeForm(form, { isBusy: true, error: '' });
  await showFailure(form, signIn(), (error) => requestErrorMessage(error, unreachable));
  changeForm(form, { isBusy: false });
}

async function goToProvider(form: SignInForm, id: string): Promise<void> {
  if (form.waitingFor) return;
  const signIn = signInWithProvider(id, true, form.signal); // first: it opens a window, which browsers allow only now
  changeForm(form, { waitingFor: id, error: '' });
  await showFailure(form, signIn, (error) => {
    console.warn('[provider sign-in]', error);
    return authErrorMessage('unreachable');
  });
  changeForm(form, { waitingFor: '' });
}

/** What was typed, and the tick. */
export function readForm(event: Event): { email: string; password: string; isRemembered: boolean } {
  event.preventDefault();
  const data = new FormData(event.currentTarget as HTMLFormElement);
  const textOf = (name: string): string => String(data.get(name) ?? '');
  return { email: textOf('email').trim(), password: textOf('password'), isRemembered: data.has('remember') };
}

// The parts

export const emailField = (iconName: string, placeholder = '') => html`
  <label class="si-field">
    <span class="si-label">${translateText('Email')}</span>
    <span class="si-input">
      ${icon(iconName)}
      <input
        class="ui-field"
        type="email"
        name="email"
        autocomplete="username"
        autocapitalize="none"
        spellcheck="false"
        placeholder=${placeholder}
      />
    </span>
  </label>
`;

export const passwordField = (form: SignInForm, placeholder = '') => html`
  <div class="si-field si-password">
    <label>
      <span class="si-label">${translateText('Password')}</span>
      <span class="si-input">
        ${icon('lock')}
        <input
          class="ui-field"
          type=${form.isPasswordShown ? 'text' : 'password'}
          name="password"
          autocomplete=${form.isNewAccount ? 'new-password' : 'current-password'}
          autocapitalize="none"
          spellcheck="false"
          placeholder=${placeholder}
        />
      </span>
    </label>
    <button
      type="button"
      class="ui-icon-btn"
      aria-label=${form.isPasswordShown ? translateText('Hide password') : translateText('Show password')}
      @click=${() => changeForm(form, { isPasswordShown: !form.isPasswordShown })}
    >
      ${icon(form.isPasswordShown ? 'visibility_off' : 'visibility')}
    </button>
  </div>
`;

/** With the line above it that tells why the last try failed. */
export const submitButton = ({ error, isBusy }: SignInForm, label: string, iconName?: string) => html`
  <p class="si-error" role="alert">${error}</p>
  <button class="ui-btn primary" data-act="ok" aria-disabled=${isBusy ? 'true' : nothing}>
    ${isBusy ? '…' : html`<span>${label}</span>${iconName ? icon(iconName) : nothing}`}
  </button>
`;

/** Between the two ways to sign in. */
export const divider = ({ providers }: SignInForm) =>
  providers.length > 0 ? html`<p class="si-or">${translateText('or')}</p>` : nothing;

export const providerButtons = (form: SignInForm) =>
  form.providers.map(
    ({ id, label }) => html`
      <button
        type="button"
        class="ui-btn si-provider"
        aria-disabled=${form.waitingFor ? 'true' : nothing}
        @click=${() => goToProvider(form, id)}
      >
        ${providerMark(id)}
        <span>
          ${
            form.waitingFor === id
              ? translateText('Waiting for sign-in…')
              : translateText('Continue with {provider}', { provider: label })
          }
        </span>
      </button>
    `,
  );
