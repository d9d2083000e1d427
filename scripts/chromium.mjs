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

const findProgram = (...programs) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => programs.map((name) => join(folder, name)))
    .find(isExecutable);

/** The installed Chromium or Chrome: the setting CHROMIUM_PATH, else the first on the path. */
export const chromiumPath = () => process.env.CHROMIUM_PATH || findProgram(...names);

/** For tests, if possible without the browser's own windows: they cost something, and no test looks at them. */
export const testBrowserPath = () =>
  process.env.CHROMIUM_PATH || findProgram('chromium-headless-shell') || findProgram(...names);

/** An argument for Chromium: the map's services can't be reached, wherever the tests run. */
export const localhostOnly = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost';
