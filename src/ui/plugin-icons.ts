/** The icons that plugins name. They are apart from the app's own because few people open a plugin. */
import { glyphs } from './icon-glyphs';
import { appIcons } from './icon-names';
import { glyphSvg, renderIconSvg } from './icons';
import { pluginGlyphs } from './plugin-icon-glyphs';
import { pluginIconAliases, pluginIcons } from './plugin-icon-names';

/** An unknown name gets the puzzle piece. */
export function pluginIconSvg(name: string, size = 20): string {
  const glyph = pluginIcons.get(name);
  if (glyph) return glyphSvg(pluginGlyphs[glyph] ?? glyphs[glyph], size);
  const appName = pluginIconAliases.get(name) ?? name;
  return renderIconSvg(appIcons.has(appName) ? appName : 'extension', size);
}
