/** Ways to get a plugin: a file, a link, or the folder of one that the user is writing. */
import { translateText } from '../../core/i18n/translation';
import { qPrompt } from '../../ui/dialogs';
import { pickFile } from '../../ui/pick-file';
import { showToast, showToastIfSlow } from '../../ui/toasts';
import type { PluginEntry, PluginManager } from '../manager';
import { pluginManager } from '../running';
import { runForUser } from './run-for-user';

/** The user is told of a failure. */
export const installForUser = (install: (manager: PluginManager) => Promise<PluginEntry>): Promise<void> =>
  runForUser(async () => {
    const installing = pluginManager().then(install);
    const { manifest } = await showToastIfSlow(translateText('Installing…'), installing);
    showToast(translateText('{name} installed', { name: manifest?.name }), 4000);
  });

export function pluginsInstallFile(): void {
  pickFile('.quarlplugin,.zip,application/zip', (file) => installForUser((manager) => manager.install(file)));
}

export async function pluginsInstallLink(): Promise<void> {
  const answer = await qPrompt(translateText('Link to a .quarlplugin file'), {
    title: translateText('From a link'),
    defaultValue: 'https://',
    inputType: 'url',
    okLabel: 'OK',
  });
  const address = answer?.trim() ?? '';
  if (/^https?:\/\/./i.test(address)) await installForUser((manager) => manager.installFromUrl(address));
  else if (address && address !== 'https://') {
    showToast(translateText('Not a link: it must begin with https://'), { type: 'warn' });
  }
}

/** Only desktop browsers have it. */
type FolderPicker = {
  showDirectoryPicker?(options: { id: string; mode: 'read' }): Promise<FileSystemDirectoryHandle>;
};

export const canOpenFolder = (): boolean => 'showDirectoryPicker' in globalThis;

export async function pluginsOpenFolder(): Promise<void> {
  await runForUser(async () => {
    const folder = await (globalThis as FolderPicker)
      .showDirectoryPicker?.({ id: 'quarl-plugin', mode: 'read' })
      .catch((error) => {
        if (error.name !== 'AbortError') throw error; // the user has left the picker
      });
    if (folder) await (await pluginManager()).openFolder(folder);
  });
}
