/** Gets packages from the internet. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { readBody } from '../read-body';
import { fetchAnew, type PluginCatalogEntry, sha256Hex } from './catalogue';
import { type PluginFiles, readManifest, readPluginPackage } from './reader';

const wrongDownload = markForTranslation('The download does not match the published plugin. Try again later.');

/** `published` is what the catalogue says of the package: another one is refused. Fails with the reason of `stop`. */
export async function downloadPackage(
  request: typeof fetch,
  url: string,
  published?: PluginCatalogEntry,
  stop?: AbortSignal,
): Promise<PluginFiles> {
  const describe = (status: number | string) => translateText('The download failed ({status}).', { status });
  const bytes = await fetchAnew(request, url, readBody, describe, { credentials: 'omit', signal: stop });
  if (published?.sha256 && (await sha256Hex(bytes)) !== published.sha256) throw new Error(wrongDownload);
  const files = await readPluginPackage(bytes);
  // Under another id, it would replace another plugin, and have all that the user has allowed that one.
  const { manifest } = readManifest(files);
  if (published && manifest && manifest.id !== published.id) throw new Error(wrongDownload);
  return files;
}
