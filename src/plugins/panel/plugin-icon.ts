/** The icons of plugins: pictures among their own files, or icons of the app. */
import { html, svgIcon, type TemplateResult } from '../../ui/markup';
import { pluginIconSvg } from '../../ui/plugin-icons';
import type { PluginEntry } from '../manager';

const isPicture = (name: string): boolean => /\.(svg|png|jpe?g|gif|webp)$/i.test(name);

/** Without a name, the one of the plugin itself. */
export function pluginIcon(
  { manifest, files }: Pick<PluginEntry, 'manifest' | 'files'>,
  name = '',
  size = 20,
): TemplateResult {
  const wanted = name || manifest?.icon || 'extension';
  if (!isPicture(wanted)) return svgIcon(pluginIconSvg(wanted, size));
  if (!Object.hasOwn(files, wanted)) return svgIcon(pluginIconSvg('extension', size));
  const file = files[wanted];
  const address = file.startsWith('data:') ? file : `data:image/svg+xml,${encodeURIComponent(file)}`;
  return html`<span class="ui-icon qp-icon" aria-hidden="true"><img src=${address} width=${size} height=${size} alt="" /></span>`;
}
