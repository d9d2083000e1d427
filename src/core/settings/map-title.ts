import { translateText } from '../i18n/translation';
import { settings } from './settings';

/** The map's title as its user reads it: until it has one, the stand-in is in their language. */
export const shownMapTitle = (title = settings.mapTitle): string =>
  !title || title === 'Untitled Map' ? translateText('Untitled Map') : title;
