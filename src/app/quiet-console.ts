import { readLocalText } from '../core/storage/local-text';

/** Away from a developer's machine the console shows warnings and errors only. */
export function quietConsole(): void {
  if (['localhost', '127.0.0.1'].includes(location.hostname) || readLocalText('quarl:debug') === '1') return;
  console.log = console.debug = console.info = () => {};
}
