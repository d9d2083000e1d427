// Installs what `npm start` and `npm test` need. Uses Node's own modules only.
import { execFileSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { testBrowserPath } from './chromium.mjs';

const run = (command, ...args) =>
  execFileSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' });
const changedAt = (file) => (existsSync(file) ? statSync(file).mtimeMs : 0);

if (changedAt('node_modules/.package-lock.json') < changedAt('package-lock.json')) {
  // Without warnings: some packages name a newer Node for files that only browsers use.
  run('npm', 'ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error');
}

if (process.argv.includes('--browser') && !testBrowserPath()) {
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', 'update', '-qq');
    run('apt-get', 'install', '-y', '-qq', 'chromium-headless-shell');
  } else {
    run('npx', 'playwright', 'install', '--only-shell', 'chromium');
  }
}
