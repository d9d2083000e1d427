/** What plugins say, among what the app says. */
import { translateText } from '../core/i18n/translation';
import type { PluginManifest } from './package/manifest';

/** In characters: a plugin can send millions of them, again and again. */
const mostRead = 10_000;

/** A stranger wrote it: with line breaks it could add lines of the app's, and one without end would hide the rest. */
export function cutText(text: string, longest = 80): string {
  const read = text.slice(0, mostRead);
  const letters = [...read.replace(/[\s\p{Cc}]+/gu, ' ').trim()];
  return letters.length > longest ? `${letters.slice(0, longest - 1).join('')}…` : letters.join('');
}

/** Stands above whatever a plugin says. The fixed word matters: a plugin can call itself "Team 2". */
export const speakerOf = ({ name }: PluginManifest): string => translateText('Plugin: {name}', { name: cutText(name) });

/** What a plugin calls its message. One without a title comes with the plugin's name, which the user has read by then. */
export const titleOf = ({ name }: PluginManifest, title: string): string => (title === name ? '' : title);
