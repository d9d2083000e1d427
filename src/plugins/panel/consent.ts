/** Asks the user to allow what a plugin wants to do. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { showModalDialog } from '../../ui/dialogs';
import type { PluginManifest } from '../package/manifest';
import { permissionText } from '../package/permissions';
import { cutText } from '../plugin-words';

/** What the plugin may do once it is allowed, a text for each permission. */
export const listPermissions = ({ permissions, hosts }: PluginManifest): string[] =>
  permissions.map((permission) => {
    const text = translateText(permissionText(permission));
    if (permission !== 'network') return text;
    return hosts.length > 0
      ? translateText('{text} (only {hosts})', { text, hosts: hosts.join(', ') })
      : translateText('{text} (any address)', { text });
  });

const state = moduleState(() => ({ last: Promise.resolve() as Promise<unknown> }));

/** One plugin after another, and above what the user is asked already: a plugin in an opened folder can ask at any time. */
export function askForConsent(manifest: PluginManifest): Promise<boolean> {
  const answer = state.last.then(() => showQuestion(manifest));
  state.last = answer.catch(() => {}); // whoever asked hears of it
  return answer;
}

function showQuestion(manifest: PluginManifest): Promise<boolean> {
  const [name, version, author] = [manifest.name, manifest.version, manifest.author].map((text) => cutText(text));
  const plugin = `${name} ${version}`;
  const lines = [
    author ? translateText('{plugin} by {author}', { plugin, author }) : plugin,
    '',
    translateText('This plugin asks to:'),
    ...listPermissions(manifest).map((text) => `• ${text}`),
    '',
    translateText('Plugins come from their authors, not from QUARLITH. Allow it only if you trust where it came from.'),
  ];
  return showModalDialog({
    message: lines.join('\n'),
    title: translateText('Allow plugin?'),
    okLabel: translateText('Allow'),
    backdropId: 'qConsentBackdrop',
  });
}
