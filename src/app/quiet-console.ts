/** Away from a developer's machine the console shows warnings and errors only. */
export function quietConsole(): void {
  if (['localhost', '127.0.0.1'].includes(location.hostname) || isDebugging()) return;
  console.log = console.debug = console.info = () => {};
}

function isDebugging(): boolean {
  try {
    return localStorage.getItem('quarl:debug') === '1';
  } catch {
    return false; // no local storage, no switch
  }
}
