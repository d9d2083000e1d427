import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

function isExecutable(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false; // not there, or not ours to run
  }
}

/** The installed Chromium or Chrome: the setting CHROMIUM_PATH, else the first on the path. */
export const chromiumPath = () =>
  process.env.CHROMIUM_PATH ||
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(isExecutable);

/** An argument for Chromium: the map's services can't be reached, wherever the tests run. */
export const localhostOnly = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost';
