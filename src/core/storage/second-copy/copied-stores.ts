/** What has a second copy: that which the user can't get again. */

/** In each database, the store that is copied. */
export const copiedStores: Partial<Record<string, string>> = {
  'quarlith-data': 'records',
  quarlith: 'offline_archives',
  'quarlith-plugins': 'packages',
};

/** The account signs in again, its items are compared again, and the others are loaded again. */
export const isCopied = (key: string): boolean => !/^quarlith_(account|elev|friends|overpass)/.test(key);

/** Pages without a secure connection have no private files, and some browsers never. */
export const canCopy = (): boolean =>
  Boolean(navigator.storage && 'getDirectory' in navigator.storage && navigator.locks);

export const copyFolderName = 'quarlith-copies';
