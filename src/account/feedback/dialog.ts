/** The form for a report. What was typed stays until it is sent, also when the form or the page is closed. */
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { restoreLastingTexts } from '../../core/storage/lasting-text';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';
import { openDialogBox } from '../../ui/dialogs';
import { draw, html, nothing } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import { flushInBackground, queueFeedback, queueListeners, readFeedbackQueue } from './queue';
import {
  buildFeedbackReport,
  type FeedbackCategory,
  type FeedbackReport,
  feedbackDetailsLine,
  maxMessage,
  rejectionText,
  sendFeedbackReport,
} from './report';
import './dialog.css';

const draftKey = 'quarlith_fb_draft';

type Progress = { note?: string; tone?: 'error' | 'success'; isSending?: boolean; isDone?: boolean };

const state = moduleState(() => ({
  category: 'bug' as FeedbackCategory,
  message: readLocalText(draftKey) ?? '',
  email: '',
  hasDetails: true,
  /** Goes on while the form is closed. */
  progress: {} as Progress,
  /** While the form is open. */
  redraw: undefined as (() => void) | undefined,
}));

export async function openFeedbackDialog(): Promise<void> {
  await restoreLastingTexts();
  if (!state.progress.isSending) state.progress = {};
  let redraw = (): void => {};
  const unfollow = queueListeners.add(() => redraw());
  await openDialogBox<void>(
    'qDlgBackdrop',
    undefined,
    (close, box) => {
      redraw = () => draw(box, form(close));
      state.redraw = redraw;
      return form(close);
    },
    { firstControl: '#fbMessage' },
  );
  unfollow();
  if (state.redraw === redraw) state.redraw = undefined;
}

function waitingText(): string {
  const waiting = readFeedbackQueue().length;
  if (waiting === 0) return '';
  return translatePlural('{n} earlier report is waiting to send.', '{n} earlier reports are waiting to send.', waiting);
}

const categoryLabels = (): [FeedbackCategory, string][] => [
  ['bug', translateText('Something is broken')],
  ['idea', translateText('I have a suggestion')],
  ['other', translateText('Something else')],
];

function form(close: () => void) {
  const { note = waitingText(), tone = '', isSending = false, isDone } = state.progress;
  return html`
    <h2 class="q-dlg-title">${translateText('Send feedback')}</h2>
    ${isDone ? nothing : fields()}
    <p id="fbNote" class="fb-note ${tone}" role="status">${note}</p>
    <div class="q-dlg-btns">
      <button type="button" class="q-dlg-btn" ?hidden=${isDone} @click=${close}>${translateText('Cancel')}</button>
      <button
        type="button"
        class="q-dlg-btn primary"
        data-act="ok"
        aria-disabled=${isSending}
        @click=${isDone ? close : submit}
      >
        ${isDone ? translateText('Done') : translateText('Send')}
      </button>
    </div>
  `;
}

function fields() {
  const messageHint = translateText('What happened, and what did you expect instead?');
  const emailHint = translateText('Your email — only if you want a reply');
  const category = ([key, label]: [FeedbackCategory, string]) =>
    html`<option value=${key} ?selected=${key === state.category}>${label}</option>`;
  return html`
    <div class="geom-field">
      <label for="fbCategory">${translateText('What is this about?')}</label>
      <select id="fbCategory" class="ui-field" @change=${keep('category')}>
        ${categoryLabels().map(category)}
      </select>
    </div>
    <textarea
      id="fbMessage"
      class="ui-field"
      rows="5"
      maxlength=${maxMessage}
      placeholder=${messageHint}
      aria-label=${messageHint}
      .value=${state.message}
      @input=${keep('message')}
    ></textarea>
    <input
      id="fbEmail"
      class="ui-field"
      type="email"
      autocomplete="email"
      placeholder=${emailHint}
      aria-label=${emailHint}
      .value=${state.email}
      @input=${keep('email')}
    />
    <label class="fb-details">
      <input id="fbIncludeDiag" type="checkbox" .checked=${state.hasDetails} @change=${keepDetails} />
      <span>${translateText('Include app details')}<small>${feedbackDetailsLine()}</small></span>
    </label>
  `;
}

const keep =
  (name: 'category' | 'message' | 'email') =>
  ({ target }: Event): void => {
    Object.assign(state, { [name]: (target as HTMLInputElement).value });
    if (name === 'message') writeLocalText(draftKey, state.message || null);
  };

function keepDetails({ target }: Event): void {
  state.hasDetails = (target as HTMLInputElement).checked;
}

function show(progress: Progress): void {
  state.progress = progress;
  state.redraw?.();
}

async function submit(): Promise<void> {
  const { category, message, email, hasDetails } = state;
  if (state.progress.isSending) return;
  if (!message.trim()) return show({ note: rejectionText('empty_message'), tone: 'error' });
  if (email.trim() && !/^\S+@\S+\.\S+$/.test(email.trim()))
    return show({ note: rejectionText('bad_email'), tone: 'error' });

  show({ note: translateText('Sending…'), isSending: true });
  const diag = hasDetails ? feedbackDetailsLine() : undefined;
  const outcome = await deliver(buildFeedbackReport({ category, message, email, diag }));
  if (outcome.isDone && state.message === message) {
    state.message = '';
    writeLocalText(draftKey, null);
  }
  if (!state.redraw && outcome.tone === 'error') showToast(outcome.note, { type: 'warn' });
  show(outcome);
}

async function deliver(report: FeedbackReport): Promise<Progress> {
  const result = isOnline() ? await sendFeedbackReport(report) : undefined;
  if (result?.ok) {
    flushInBackground();
    return { note: translateText('Thanks — that reached us.'), tone: 'success', isDone: true };
  }
  if (result && !result.retry) return { note: result.message, tone: 'error' };
  if (!(await queueFeedback(report))) {
    return { note: translateText('Could not send or save your report. Please try again later.'), tone: 'error' };
  }
  if (result) return { note: result.message, tone: 'error', isDone: true };
  const note = translateText("You're offline — saved. It'll send by itself once you're back in service.");
  return { note, tone: 'success', isDone: true };
}
