/**
 * The app's version, as three numbers in one string.
 */
export const APP_VERSION = '1.18.18';
