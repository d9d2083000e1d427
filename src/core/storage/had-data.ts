/** Tells a store that the browser has emptied from one in which there has never been anything, or that the user cleared. */
import { readLocalText, writeLocalText } from './local-text';

/** In local storage, which stays when the browser deletes the databases and files of a site. */
const key = 'quarlith_has_data';

export const noteData = (): boolean => writeLocalText(key, '1');
export const hadData = (): boolean => readLocalText(key) !== null;
