/**
 * The questions of plugins. They wait until the user has no other one to answer, and go with their plugin. A plugin that
 * asks without end gets no further answers for a while: otherwise the user couldn't even turn it off.
 */
import { moduleState } from '../../core/module-state';
import { wait } from '../../core/timing';
import { showModalDialog } from '../../ui/dialogs';

const pause = 250; // milliseconds
const mostQuestions = 10;
const period = 60_000; // milliseconds

const state = moduleState(() => ({
  last: Promise.resolve() as Promise<unknown>,
  /** When each plugin has asked, by the signal of its end. */
  asked: new WeakMap<AbortSignal, number[]>(),
}));

const isUserAsked = (): boolean => document.querySelector('.q-dlg-backdrop.open') !== null;

function countQuestion(signal: AbortSignal): void {
  const now = performance.now();
  const times = (state.asked.get(signal) ?? []).filter((time) => now - time < period);
  if (times.length >= mostQuestions) throw new Error('too many questions');
  state.asked.set(signal, [...times, now]);
}

async function askInTurn<Answer>(signal: AbortSignal, ask: () => Promise<Answer>): Promise<Answer> {
  countQuestion(signal);
  const { last } = state;
  async function waitAndAsk(): Promise<Answer> {
    await last;
    while (isUserAsked() && !signal.aborted) await wait(pause);
    signal.throwIfAborted();
    return ask();
  }
  const answer = waitAndAsk();
  state.last = answer.catch(() => {}); // whoever asked hears of it
  return answer;
}

const backdropId = 'qPluginDlgBackdrop';

export const confirmInTurn = (title: string, message: string, signal: AbortSignal): Promise<boolean> =>
  askInTurn(signal, () => showModalDialog({ kind: 'confirm', title, message, backdropId, signal }));

export const promptInTurn = (
  title: string,
  message: string,
  defaultValue: string,
  signal: AbortSignal,
): Promise<string | null> =>
  askInTurn(signal, () =>
    showModalDialog({ kind: 'prompt', title, message, defaultValue, okLabel: 'OK', backdropId, signal }),
  );
