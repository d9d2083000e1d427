/** The file system of the Android shell in memory. A folder is listed once it has been made. */
import { decodeBase64, encodeBase64Now } from '../core/base64';
import type { FilesPlugin, FolderEntry } from '../core/host-plugins';

type StoredFile = Omit<FolderEntry, 'name'> & { content?: Uint8Array };

/** The files by their directory and path, such as "CACHE/old.gpx". */
export function fakeShellFiles(stored: Record<string, StoredFile> = {}, { external = true } = {}) {
  const files = new Map(Object.entries(stored));
  const folders = new Set(['CACHE/']);
  /** The sizes of what was written, in order. */
  const writes: number[] = [];
  const write = (key: string, data: string): void => {
    const bytes = decodeBase64(data);
    writes.push(bytes.length);
    const before = files.get(key)?.content ?? new Uint8Array();
    const content = new Uint8Array(before.length + bytes.length);
    content.set(before);
    content.set(bytes, before.length);
    files.set(key, { content, size: content.length, mtime: Date.now() });
  };
  const plugin: FilesPlugin = {
    async mkdir({ directory, path }) {
      if (directory === 'EXTERNAL' && !external) throw new Error('no such storage');
      folders.add(`${directory}/${path}`);
    },
    async readdir({ directory, path }) {
      const folder = `${directory}/${path}`;
      if (!folders.has(folder)) throw new Error('no such folder');
      const prefix = path ? `${folder}/` : folder;
      const inside = [...files].filter(([key]) => key.startsWith(prefix) && !key.slice(prefix.length).includes('/'));
      return { files: inside.map(([key, file]) => ({ type: 'file', ...file, name: key.slice(prefix.length) })) };
    },
    async readFile({ directory, path }) {
      const content = files.get(`${directory}/${path}`)?.content;
      if (!content) throw new Error('no such file');
      return { data: encodeBase64Now(content) };
    },
    async writeFile({ directory, path, data }) {
      files.delete(`${directory}/${path}`);
      write(`${directory}/${path}`, data);
      return { uri: `file:///${directory}/${path}` };
    },
    appendFile: async ({ directory, path, data }) => write(`${directory}/${path}`, data),
    async deleteFile({ directory, path }) {
      if (!files.delete(`${directory}/${path}`)) throw new Error('no such file');
    },
  };
  return { plugin, files, writes };
}
