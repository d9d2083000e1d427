/** Ways to get a plugin: a file, a link, or the folder of one that the user is writing. */
import { translateText } from '../../core/i18n/translation';
import { followOverMap } from '../../overlays/points/follow-over-map';
import { qPrompt } from '../../ui/dialogs';
import { pickFile } from '../../ui/pick-file';
import { showToast, showToastIfSlow } from '../../ui/toasts';
import type { PluginEntry, PluginManager } from '../manager';
import type { PluginCatalogEntry } from '../package/catalogue';
import { pluginManager } from '../running';
import { runForUser } from './run-for-user';

/** The user is told of a failure. */
const installForUser = (install: (manager: PluginManager) => Promise<PluginEntry | undefined>): Promise<void> =>
  runForUser(async () => {
    const entry = await install(await pluginManager());
    if (entry) showToast(translateText('{name} installed', { name: entry.manifest?.name }), 4000);
  });

export function pluginsInstallFile(): void {
  pickFile('.quarlplugin,.zip,application/zip', (file) =>
    installForUser((manager) => showToastIfSlow(translateText('Installing…'), manager.install(file))),
  );
}

/** The user can stop the download. `published` is what the catalogue says of the package. */
export const installFromLink = (url: string, published?: PluginCatalogEntry): Promise<void> =>
  installForUser((manager) =>
    manager.installFromUrl(url, {
      published,
      follow: (download) => followOverMap('pluginDownload', translateText('Installing…'), ({ stop }) => download(stop)),
    }),
  );

export async function pluginsInstallLink(): Promise<void> {
  const answer = await qPrompt(translateText('Link to a .quarlplugin file'), {
    title: translateText('From a link'),
    defaultValue: 'https://',
    inputType: 'url',
    okLabel: 'OK',
  });
  const address = answer?.trim() ?? '';
  if (/^https?:\/\/./i.test(address)) await installFromLink(address);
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
