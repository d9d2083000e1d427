/** Plugins import their own files only. The names of modules are paths from the plugin's folder, starting with "/". */

/** Fails for a request that leads anywhere else. */
export function normalizeModule(importer: string, request: string): string {
  if (!/^\.\.?\//.test(request)) {
    throw new Error(`Plugins can import only their own files, with a path starting ./ or ../ (not "${request}")`);
  }
  const folders = importer.split('/').slice(1, -1);
  for (const name of request.split('/')) {
    if (name === '' || name === '.') continue;
    if (name !== '..') folders.push(name);
    else if (folders.pop() === undefined) throw new Error(`"${request}" is outside the plugin's folder`);
  }
  return `/${folders.join('/')}`;
}
