/** The questions of plugins. They wait until the user has no other one to answer, and go with their plugin. */
import { moduleState } from '../../core/module-state';
import { wait } from '../../core/timing';
import { showModalDialog } from '../../ui/dialogs';
import type { PluginHostServices } from '../engine/host-services';
import type { PluginManifest } from '../package/manifest';
import { speakerOf, titleOf } from '../plugin-words';
import { createFloodLimit } from './flood-limit';

const pause = 250; // milliseconds
const countQuestion = createFloodLimit('questions');

const state = moduleState(() => ({ last: Promise.resolve() as Promise<unknown> }));

const isUserAsked = (): boolean => document.querySelector('.q-dlg-backdrop.open') !== null;

async function askInTurn<Answer>(
  plugin: PluginManifest,
  signal: AbortSignal,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  countQuestion(plugin);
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

type Services = Required<Pick<PluginHostServices, 'confirm' | 'prompt'>>;

const headOf = (plugin: PluginManifest, title: string) => ({
  backdropId: 'qPluginDlgBackdrop',
  speaker: speakerOf(plugin),
  title: titleOf(plugin, title),
});

export const confirmInTurn: Services['confirm'] = (plugin, title, message, signal) =>
  askInTurn(plugin, signal, () => showModalDialog({ ...headOf(plugin, title), kind: 'confirm', message, signal }));

export const promptInTurn: Services['prompt'] = (plugin, title, message, defaultValue, signal) =>
  askInTurn(plugin, signal, () =>
    showModalDialog({ ...headOf(plugin, title), kind: 'prompt', message, defaultValue, okLabel: 'OK', signal }),
  );
