/**
 * The page that a user without a session meets after the start and after signing out. While the service can't be reached,
 * it can be skipped: the map works without an account.
 */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { wait } from '../../core/timing';
import { draw, html, icon, nothing } from '../../ui/markup';
import { openModal } from '../../ui/modal-box';
import { accountListeners, isSignedIn } from '../session/account-state';
import { createAccount, restoreSignIn, signInWithPassword } from '../session/session';
import { initAccount } from './account-start';
import { authErrorMessage, validateCredentials } from './auth-errors';
import { classifyGateMode, probeAccountServer } from './server-probe';
import './sign-in-gate.css';
import {
  changeForm,
  createSignInForm,
  divider,
  emailField,
  loadProviders,
  passwordField,
  providerButtons,
  readForm,
  type SignInForm,
  submitButton,
  submitForm,
} from './sign-in-form';
import { websiteLink } from './website-link';

const probePause = 15_000; // milliseconds
const longestRestore = 4000;
const fadeTime = 240;

type Gate = {
  page: HTMLElement;
  form: SignInForm;
  isProbed: boolean;
  isReachable: boolean;
  close: () => void;
};

const state = moduleState(() => ({ isShown: false }));

/** Ends when the gate closes, and at once for who is signed in. */
export async function showAuthGate(): Promise<void> {
  await initAccount();
  // A restore that takes longer still signs the user in, and that closes the gate.
  await Promise.race([restoreSignIn().catch(() => {}), wait(longestRestore)]);
  if (isSignedIn() || state.isShown) return;
  state.isShown = true;
  await openGate();
  state.isShown = false;
}

function openGate(): Promise<void> {
  const backdrop = Object.assign(document.createElement('div'), { id: 'authgate' });
  const page = Object.assign(document.createElement('div'), { className: 'gate' });
  const end = new AbortController();
  const { signal } = end;
  const form = createSignInForm({ draw: () => drawGate(gate), signal });
  const gate: Gate = { page, form, isProbed: false, isReachable: false, close: () => end.abort() };

  drawGate(gate);
  // On a phone, the keyboard would cover half of the page before the user has read it.
  openModal(backdrop, page, { signal, firstControl: matchMedia('(pointer: coarse)').matches ? 'h1' : 'input' });
  const timer = setInterval(probe, probePause, gate);
  addEventListener('online', () => probe(gate), { signal });
  addEventListener('offline', () => drawGate(gate), { signal });
  const stopListening = accountListeners.add(() => isSignedIn() && gate.close());
  void probe(gate);
  return new Promise((resolve) => {
    signal.addEventListener('abort', () => {
      clearInterval(timer);
      stopListening();
      setTimeout(() => backdrop.remove(), fadeTime);
      resolve();
    });
  });
}

const modeOf = (gate: Gate) => classifyGateMode({ ...gate, isSignedIn: isSignedIn(), isOnline: isOnline() });

async function probe(gate: Gate): Promise<void> {
  const isReachable = (await probeAccountServer()) === 'reachable';
  noteServer(gate, isReachable);
  if (isReachable && gate.form.providers.length === 0) void loadProviders(gate.form);
}

function noteServer(gate: Gate, isReachable: boolean): void {
  const isNews = !gate.isProbed || gate.isReachable !== isReachable;
  Object.assign(gate, { isProbed: true, isReachable });
  if (isNews) changeForm(gate.form, {});
}

function submit(gate: Gate, event: Event): void {
  const { email, password } = readForm(event);
  const { isNewAccount } = gate.form;
  const fault = validateCredentials(email, password, isNewAccount);
  if (fault) {
    changeForm(gate.form, { error: authErrorMessage(fault) });
    return;
  }
  void submitForm(gate.form, async () => {
    try {
      return await (isNewAccount ? createAccount : signInWithPassword)(email, password);
    } catch (error) {
      noteServer(gate, false);
      throw error;
    }
  });
}

function switchMode({ page, form }: Gate): void {
  page.querySelector('form')?.reset();
  changeForm(form, { isNewAccount: !form.isNewAccount, error: '' });
}

function drawGate(gate: Gate): void {
  const { page, form } = gate;
  const { isNewAccount } = form;
  page.ariaLabel = isNewAccount ? translateText('Create Account') : translateText('Sign in');
  draw(
    page,
    html`
      <header class="gate-head">
        <img src="/icons/icon-192.png" width="64" height="64" alt="" />
        <h1>${page.ariaLabel}</h1>
        ${isNewAccount ? nothing : html`<p>${translateText('Access your maps, data and account')}</p>`}
      </header>
      <form class="si-form" novalidate @submit=${(event: Event) => submit(gate, event)}>
        ${emailField('person')} ${passwordField(form, isNewAccount ? translateText('At least 12 characters') : '')}
        ${submitButton(form, isNewAccount ? translateText('Create account') : translateText('Sign in'))}
      </form>
      ${divider(form)} ${providerButtons(form)}
      <p class="si-switch">
        ${isNewAccount ? translateText('Already have an account?') : translateText("Don't have an account?")}
        <button type="button" class="si-link" @click=${() => switchMode(gate)}>
          <span>${isNewAccount ? translateText('Sign in') : translateText('Create one')}</span>
          ${icon('chevron_right', 18)}
        </button>
      </p>
      ${
        isNewAccount
          ? nothing
          : websiteLink('/account', html`${translateText('Forgot your password?')}${icon('chevron_right', 18)}`)
      }
      ${modeOf(gate) === 'optional' ? skipOffer(gate) : nothing}
      <footer class="si-links">
        ${websiteLink('/terms', translateText('Terms'))} ${websiteLink('/privacy', translateText('Privacy'))}
      </footer>
    `,
  );
}

function skipOffer(gate: Gate) {
  const reason = isOnline()
    ? translateText('Can’t reach QUARLITH right now. You can sign in later.')
    : translateText('No connection. You can sign in later.');
  const skip = () => modeOf(gate) === 'optional' && gate.close();
  return html`
    <div class="gate-skip">
      <p role="status">${icon('no_network')}<span>${reason}</span></p>
      <button type="button" class="ui-btn" @click=${skip}>
        <span>${translateText('Skip for now')}</span>${icon('chevron_right', 18)}
      </button>
      <p>${translateText('You can sign in later from Settings.')}</p>
    </div>
  `;
}
